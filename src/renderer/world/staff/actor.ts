import type { Container } from "pixi.js";
import { depthAt } from "../layout";
import type { Office } from "../life/part";
import { Picture, pixelTexture } from "../textures";
import { type Posture, StaffBody } from "./body";
import type { StaffKind } from "./figures";
import { type Goal, Performer } from "./performer";
import { Presence } from "./presence";

const ROLE: Readonly<Record<StaffKind, string>> = {
  supervisor: "Supervisor",
  boy: "Office boy",
  guard: "Guard",
  courier: "Courier",
  git: "Git courier",
  pizza: "Pizza delivery",
  librarian: "Librarian",
};

const CELL = 16;
const STAND_Y = -8;
const STEP_MS = 130;
const SHADOW = [".kkkkkkkkkk.", "kkkkkkkkkkkk", ".kkkkkkkkkk."];

interface Person {
  /** Their name among the people: one that others can take over. */
  key: string;
  kind: StaffKind;
  start: Goal;
  /** Hears the words of their steps. */
  onEvent?: (word: string) => void;
}

/** The figure of one who isn't an agent: acts out its steps, says their lines and shows what it holds. */
export class StaffActor extends Performer {
  readonly kind: StaffKind;
  private readonly presence: Presence;
  private readonly body: StaffBody;

  constructor(
    private readonly office: Office,
    { key, kind, start, onEvent }: Person,
  ) {
    super(office.people, key, start, {
      event: (word) => onEvent?.(word),
      // Who is called away breaks off.
      say: (text, ms) => this.shout(text, ms, () => this.said === text),
    });
    this.kind = kind;
    this.presence = new Presence(office.layers.sorted, ROLE[kind], { x: 0, y: STAND_Y - 2, w: CELL, h: 26 });
    const shadow = new Picture();
    shadow.wear(pixelTexture(SHADOW, { k: 0x000000 }, "staff/shadow"));
    shadow.position.set(2, 14);
    shadow.alpha = 0.4;
    this.body = new StaffBody(kind);
    this.view.addChild(shadow, this.body);
  }

  /** Sorted with the furniture; who wants taps on it listens here. */
  get view(): Container {
    return this.presence.view;
  }

  get labelShown(): boolean {
    return this.presence.labelShown;
  }

  /** Fades in, beside whoever stands there by now, or out; then the place is free for others. */
  setShown(on: boolean): void {
    if (on === this.presence.shown) return;
    this.presence.shown = on;
    if (on) this.place({ ...this.at, facing: this.facing });
    else this.office.people.leave(this.key);
  }

  /** Who stands and holds nothing only breathes. */
  get moves(): boolean {
    return this.acts || this.presence.fades || Boolean(this.wait?.prop);
  }

  /** Hidden and gone: who owns it may drop it. */
  get faded(): boolean {
    return this.presence.faded;
  }

  /** Speaks without being told by a step. */
  shout(text: string, ms: number, still = () => true): void {
    this.office.shouts.say(`staff:${this.key}`, text, ms, () =>
      this.view.visible && still() ? { x: this.view.x + CELL / 2, y: this.view.y - 28 } : null,
    );
  }

  /** One frame; while office life rests it only fades. */
  update(dtMs: number, now: number, acts = true): void {
    if (acts) this.perform(dtMs);
    if (!this.presence.update(dtMs, this.office.lens())) return;
    const { view } = this;
    const { px, py } = this.walk;
    view.position.set(Math.round(px), Math.round(py));
    view.zIndex = depthAt(view.y);
    this.body.show(this.posture(), 0, STAND_Y, now);
  }

  destroy(): void {
    this.office.people.leave(this.key);
    this.view.destroy({ children: true });
  }

  private posture(): Posture {
    const { heading, flip, moving, clock } = this.walk;
    const { carrying, pose, facing } = this;
    if (moving) {
      const step = Math.floor(clock / STEP_MS) % 2 ? "walk1" : "walk2";
      return { view: heading, flip: heading === "side" && flip, step, carrying };
    }
    const view = facing === "up" ? "back" : facing === "down" ? "front" : "side";
    return { view, flip: facing === "left", pose, prop: this.wait?.prop, carrying };
  }
}
