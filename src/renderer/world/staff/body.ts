import { Container } from "pixi.js";
import { pixelsIn } from "../../pixel/canvas";
import type { View } from "../../pixel/sprites";
import { Latest } from "../latest";
import { cached, Picture, pixelTexture } from "../textures";
import type { StaffPose } from "./arms";
import { STAFF_COLORS } from "./colors";
import { type StaffKind, staffPixels } from "./figures";
import { CARRIED, type Carried, PROPS, type Prop, THING_COLORS, type Thing } from "./things";

const CELL = 16;
const BREATH_MS = 700;
const WHISTLE_MS = 450;
const TUNE_MS = 2200;
const NOTE = [".nn", ".nn", ".n.", "nn.", "nn."];

/** The hand of a pose, in the figure's pixels. From behind, what is held before the body can't be seen. */
const HANDS: Partial<Record<StaffPose, Readonly<Record<View, readonly [number, number] | null>>>> = {
  sip: { front: [5, 13], side: [12, 13], back: null },
  call: { front: [3, 9], side: [6, 8], back: [13, 9] },
  hold: { front: [8, 16], side: [12, 15], back: [14, 15] },
  wipe: { front: [8, 18], side: [15, 14], back: [14, 8] },
};
const HANGING: Readonly<Record<View, readonly [number, number]>> = { front: [12, 17], side: [9, 17], back: [12, 17] };
const BEFORE: Readonly<Record<View, readonly [number, number]>> = { front: [8, 16], side: [14, 15], back: [13, 13] };

function staffTexture(kind: StaffKind, view: View, pose: StaffPose, step?: "walk1" | "walk2") {
  const key = `staff/${kind}/${view}/${pose}/${step ?? ""}`;
  return cached(key, () => pixelsIn(staffPixels(kind, view, pose, step), STAFF_COLORS[kind]));
}

/** How somebody looks at a moment. */
export interface Posture {
  view: View;
  /** Mirrored: facing left. */
  flip?: boolean;
  pose?: StaffPose;
  /** In mid-step; who walks holds nothing but what they carry. */
  step?: "walk1" | "walk2";
  prop?: Prop;
  carrying?: Carried | "";
}

/** The picture of one who isn't an agent, with what they hold or carry, in a cell of 16 by 24. */
export class StaffBody extends Container {
  private readonly person = new Picture();
  private readonly worn = new Latest();
  private readonly thing = new Picture();
  private readonly note = new Picture();

  constructor(private readonly kind: StaffKind) {
    super();
    this.note.wear(pixelTexture(NOTE, { n: 0xf2c230 }, "staff/note"));
    this.addChild(this.thing, this.person, this.note);
  }

  /** Stands with its left end at x and its top at y. */
  show({ view, flip = false, step, prop, carrying, ...more }: Posture, x: number, y: number, now: number): void {
    const carried = carrying ? CARRIED[carrying] : null;
    const asked = step ? "stand" : (more.pose ?? "stand");
    const pose = asked === "stand" && carried?.both ? "hold" : asked;
    const breath = step ? 0 : Math.floor(now / (pose === "clasp" ? WHISTLE_MS : BREATH_MS)) % 2;
    this.scale.x = flip ? -1 : 1;
    this.position.set(flip ? x + CELL : x, y + breath);
    if (this.worn.differs(view, pose, step)) this.person.wear(staffTexture(this.kind, view, pose, step));
    if (prop && !step) this.hold(PROPS[prop], HANDS[pose]?.[view] ?? null, view, now, prop);
    else if (carrying && carried) this.hold(carried, (carried.both ? BEFORE : HANGING)[view], view, now, carrying);
    else this.thing.visible = false;
    this.whistle(!step && pose === "clasp", now);
  }

  private hold(thing: Thing, hand: readonly [number, number] | null, view: View, now: number, name: string): void {
    this.thing.visible = Boolean(hand);
    if (!hand) return;
    const frame = Math.floor(now / thing.beat) % thing.frames.length;
    const swing = thing.swing ? Math.round(Math.sin(now / thing.swing.ms) * thing.swing.px) : 0;
    this.thing.wear(pixelTexture(thing.frames[frame]!, THING_COLORS, `thing/${name}/${frame}`));
    this.thing.position.set(hand[0] - thing.grip[0] + swing, hand[1] - thing.grip[1]);
    const behind = view === "back" && thing.both;
    if (this.getChildIndex(this.thing) !== (behind ? 0 : 1)) this.swapChildren(this.thing, this.person);
  }

  /** Hands behind the back, a tune on the lips. */
  private whistle(on: boolean, now: number): void {
    const phase = (now % TUNE_MS) / TUNE_MS;
    this.note.visible = on && phase < 0.7;
    if (this.note.visible)
      this.note.position.set(13 + Math.round(Math.sin(phase * 7) * 1.5), 4 - Math.round(phase * 10));
  }
}
