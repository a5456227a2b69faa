import { Container, Rectangle } from "pixi.js";
import { paintColors } from "../../pixel/canvas";
import type { View } from "../../pixel/sprites";
import { depthAt } from "../layout";
import type { Office } from "../life/part";
import { cached, Picture, pixelTexture } from "../textures";
import type { StaffPose } from "./arms";
import { STAFF_COLORS } from "./colors";
import { type StaffKind, staffPixels } from "./figures";
import { RoleLabel } from "./label";
import { type Goal, Performer } from "./performer";
import { CARRIED, PROPS, THING_COLORS, type Thing } from "./things";

export const ROLE: Readonly<Record<StaffKind, string>> = {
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
const FADE_MS = 500;
const STEP_MS = 130;
const TUNE_MS = 2200;
const NOTE = [".nn", ".nn", ".n.", "nn.", "nn."];
const SHADOW = [".kkkkkkkkkk.", "kkkkkkkkkkkk", ".kkkkkkkkkk."];

/** The hand of a pose, in the figure's pixels. From behind, what is held before the body can't be seen. */
const HANDS: Partial<Record<StaffPose, Readonly<Record<View, readonly [number, number] | null>>>> = {
  sip: { front: [5, 11], side: [11, 11], back: null },
  call: { front: [3, 9], side: [8, 9], back: [13, 9] },
  hold: { front: [8, 16], side: [12, 15], back: [14, 15] },
  wipe: { front: [8, 17], side: [12, 15], back: [14, 8] },
};
const HANGING: Readonly<Record<View, readonly [number, number]>> = { front: [12, 17], side: [9, 17], back: [12, 17] };
const BEFORE: Readonly<Record<View, readonly [number, number]>> = { front: [8, 16], side: [14, 15], back: [8, 14] };

export function staffTexture(kind: StaffKind, view: View, pose: StaffPose, step?: "walk1" | "walk2") {
  const key = `staff/${kind}/${view}/${pose}/${step ?? ""}`;
  return cached(key, () => paintColors(staffPixels(kind, view, pose, step), STAFF_COLORS[kind]));
}

export interface Person {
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
  /** Sorted with the furniture; who wants taps on it listens here. */
  readonly view = new Container({ eventMode: "static", interactiveChildren: false, cursor: "help", visible: false });
  labelShown = false;
  private shown = false;
  private readonly figure = new Container();
  private readonly body = new Picture();
  private readonly thing = new Picture();
  private readonly note = new Picture();
  private readonly label: RoleLabel;

  constructor(
    private readonly office: Office,
    { key, kind, start, onEvent }: Person,
  ) {
    super(office.people, key, start, {
      event: (word) => onEvent?.(word),
      say: (text, ms) => this.shout(text, ms),
    });
    this.kind = kind;
    this.label = new RoleLabel(ROLE[kind]);
    this.label.position.set(CELL / 2, STAND_Y - 3);
    const shadow = new Picture();
    shadow.wear(pixelTexture(SHADOW, { k: 0x000000 }, "staff/shadow"));
    shadow.position.set(2, 14);
    shadow.alpha = 0.4;
    this.note.wear(pixelTexture(NOTE, { n: 0xf2c230 }, "staff/note"));
    this.figure.addChild(this.thing, this.body, this.note);
    this.view.addChild(shadow, this.figure, this.label);
    this.view.hitArea = new Rectangle(0, STAND_Y - 2, CELL, 26);
    this.view.alpha = 0;
    this.view.on("pointerover", () => {
      this.labelShown = true;
    });
    this.view.on("pointerout", () => {
      this.labelShown = false;
    });
    office.layers.sorted.addChild(this.view);
  }

  /** Fades in, beside whoever stands there by now, or out; then the place is free for others. */
  setShown(on: boolean): void {
    if (on === this.shown) return;
    this.shown = on;
    if (on) this.place({ ...this.at, facing: this.facing });
    else this.office.people.leave(this.key);
  }

  /** Hidden and gone: who owns it may drop it. */
  get faded(): boolean {
    return !this.shown && this.view.alpha === 0;
  }

  /** Speaks without being told by a step. */
  shout(text: string, ms: number): void {
    this.office.shouts.say(`staff:${this.key}`, text, ms, () =>
      this.view.visible ? { x: this.view.x + CELL / 2, y: this.view.y - 28 } : null,
    );
  }

  /** One frame; while office life rests it only fades. */
  update(dtMs: number, now: number, acts = true): void {
    const { view } = this;
    view.alpha = Math.max(0, Math.min(1, view.alpha + (this.shown ? dtMs : -dtMs) / FADE_MS));
    view.visible = view.alpha > 0;
    if (acts) this.perform(dtMs);
    if (!view.visible) return;
    const { px, py } = this.walk;
    view.position.set(Math.round(px), Math.round(py));
    view.zIndex = depthAt(view.y);
    this.draw(now);
    this.label.show(this.labelShown, this.office.lens());
  }

  destroy(): void {
    this.office.people.leave(this.key);
    this.view.destroy({ children: true });
  }

  private look(): { side: View; flip: boolean } {
    const { heading, flip, moving } = this.walk;
    if (moving) return { side: heading, flip: heading === "side" && flip };
    const side = this.facing === "up" ? "back" : this.facing === "down" ? "front" : "side";
    return { side, flip: this.facing === "left" };
  }

  private draw(now: number): void {
    const { side, flip } = this.look();
    const { moving, clock } = this.walk;
    const step = moving ? (Math.floor(clock / STEP_MS) % 2 ? "walk1" : "walk2") : undefined;
    const carried = this.carrying ? CARRIED[this.carrying] : null;
    const pose = !moving && this.pose !== "stand" ? this.pose : carried?.both ? "hold" : "stand";
    const breath = !moving && Math.floor(now / (pose === "clasp" ? 450 : 700)) % 2;
    this.figure.scale.x = flip ? -1 : 1;
    this.figure.position.set(flip ? CELL : 0, STAND_Y + Number(breath));
    this.body.wear(staffTexture(this.kind, side, pose, step));
    const prop = !moving && this.wait?.prop;
    if (prop) this.show(PROPS[prop], HANDS[pose]?.[side] ?? null, side, now, prop);
    else if (carried) this.show(carried, (carried.both ? BEFORE : HANGING)[side], side, now, this.carrying);
    else this.thing.visible = false;
    this.whistle(!moving && pose === "clasp", now);
  }

  private show(thing: Thing, hand: readonly [number, number] | null, side: View, now: number, name: string): void {
    this.thing.visible = Boolean(hand);
    if (!hand) return;
    const frame = Math.floor(now / thing.beat) % thing.frames.length;
    const swing = thing.swing ? Math.round(Math.sin(now / thing.swing.ms) * thing.swing.px) : 0;
    this.thing.wear(pixelTexture(thing.frames[frame]!, THING_COLORS, `thing/${name}/${frame}`));
    this.thing.position.set(hand[0] - thing.grip[0] + swing, hand[1] - thing.grip[1]);
    const behind = side === "back" && thing.both;
    if (this.figure.getChildIndex(this.thing) !== (behind ? 0 : 1)) this.figure.swapChildren(this.thing, this.body);
  }

  /** Hands behind the back, a tune on the lips. */
  private whistle(on: boolean, now: number): void {
    const phase = (now % TUNE_MS) / TUNE_MS;
    this.note.visible = on && phase < 0.7;
    if (this.note.visible)
      this.note.position.set(13 + Math.round(Math.sin(phase * 7) * 1.5), 4 - Math.round(phase * 10));
  }
}
