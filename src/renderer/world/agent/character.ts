/*
 * Draws one figure with what floats over it and its name tag, and keeps redrawing to a minimum.
 * The office writes the public fields and calls `update`, which first works out walking and
 * sitting and then draws body, feet, arms, bubble, marker and tag from them. Two guards save work:
 * `update` leaves a still figure alone while neither time nor looks have changed, and several
 * parts compare what they were last drawn from. Positions are whole office pixels, with heights
 * relative to the figure's place.
 */
import { Container, Rectangle } from "pixi.js";
import type { AgentActivity } from "../../../shared/agents";
import { modeInfo } from "../../../shared/modes";
import { type Colors, INK, paletteFor } from "../../pixel/palette";
import type { Role } from "../../pixel/sprites";
import { Latest } from "../latest";
import { depthAt, type Spot, sameTile, type Tile, type TileMap } from "../layout";
import type { Area } from "../paint";
import { LivePaint } from "../surface";
import { characterTexture, Picture, Sketch } from "../textures";
import { type Lens, ownSize } from "../zoom";
import type { Effect } from "./effects";
import { Floating } from "./floating";
import { type Doing, gestureOf } from "./gestures";
import { asking, beatOf, drawDoing, typing } from "./hands";
import { Tag } from "./tag";
import { type Point, Walk } from "./walk";

/**
 * How far above the figure's place its picture begins. Sitting puts it 3 pixels lower than
 * standing.
 */
const STAND_Y = -8;
const SIT_Y = -5;
const SELECTED = 0xffe066;
/**
 * The look of having no special mode. `drawFeet` compares with this very object, not with its
 * contents.
 */
const PLAIN = modeInfo();
/**
 * Activities in which a seated figure's hands move on the keys.
 */
const TYPING: ReadonlySet<AgentActivity> = new Set(["implementing", "running", "researching"]);

/** One agent's or subagent's figure. The office writes its state, then calls `update` once a frame. */
export class Character {
  /** Sorted with the furniture. */
  readonly view = new Container({ cursor: "pointer", eventMode: "static", interactiveChildren: false });
  /** Above the whole office. */
  readonly overlay = new Container({ cursor: "pointer", eventMode: "static", interactiveChildren: false });
  /** Above what floats over the others, so that every name can be read. */
  readonly tag = new Tag();
  readonly walk: Walk;
  /**
   * This and the public fields below are written from outside; a change shows with the next
   * `update`.
   */
  activity: AgentActivity = "idle";
  detail: string | undefined;
  mode: string | undefined;
  reading: string | undefined;
  contextPct: number | null = null;
  subagents = 0;
  /** The seat at its agent's desk that a subagent has. */
  gathered: number | null = null;
  selected = false;
  /** Hidden and still, as a subagent is until its car has parked. */
  waiting = false;
  /**
   * One who leaves isn't drawn sitting, even if its goal is a seat.
   */
  leaving = false;
  doing: Doing = "";
  /**
   * On the same clock as the `t` of `update`; the age of a gesture is the difference.
   */
  doingAt = 0;
  tagDy = 0;
  /**
   * Moves the bubble out of the way of names. `overlayHolds` adds it too, so that clicks hit the
   * bubble where it is seen.
   */
  bubbleDy = 0;
  /** Whether no name lies over its scene's caption. */
  captioned = true;
  private lens: Lens = { scale: 1, tag: 1 };
  /**
   * Worked out in `update`, like `top`. What reads them in between sees the state of the last
   * drawn frame.
   */
  private seated = false;
  private top = STAND_Y;
  private colors: Colors;
  /**
   * The role for which `colors` was made; `drawArms` renews the palette once the two differ.
   */
  private dressed: Role;
  private readonly blinkPhase: number;
  private readonly feet = new LivePaint();
  private readonly body = new Picture();
  /**
   * Remembers what the body's picture was chosen from; `stood`, `looks` and `named` do the same
   * for the feet, the whole figure and the tag.
   */
  private readonly worn = new Latest();
  private readonly arms = new Sketch();
  /**
   * How far the arms follow the body's breathing and hopping. `drawBody` sets it for `drawArms`,
   * so that order has to stay.
   */
  private armsDown = 0;
  private readonly floating = new Floating();
  private readonly marker = new LivePaint();
  private readonly stood = new Latest();
  private readonly looks = new Latest();
  /**
   * No time equals minus infinity, so the first `update` draws.
   */
  private drawnAt = Number.NEGATIVE_INFINITY;
  private readonly named = new Latest();

  constructor(
    readonly key: string,
    public label: string,
    public role: Role,
    public home: Spot,
    start: Spot,
    map: TileMap,
    tap: () => void,
  ) {
    this.walk = new Walk(map, start);
    // Shifts blinking and breathing by key, so that the office doesn't blink in step, and the same
    // key gives the same shift. For "a" it is (97 * 97 + 31) % 4000 = 1440; an empty key gives 0
    // instead of NaN.
    this.blinkPhase = ((key.charCodeAt(0) || 0) * 97 + key.length * 31) % 4000;
    this.dressed = role;
    this.colors = paletteFor(key, role);
    // From back to front: the ring and shadow at the feet, the body, the arms.
    this.view.addChild(this.feet, this.body, this.arms);
    this.overlay.addChild(this.floating.view, this.marker);
    // A fixed area, from 2 pixels above the standing head to the feet. It doesn't shrink when the
    // figure sits, so the target stays the same.
    this.view.hitArea = new Rectangle(0, STAND_Y - 2, 16, 26);
    // Asked at each pointer test, since the bubble's size and shift change.
    this.overlay.hitArea = { contains: (x, y) => this.overlayHolds(x, y) };
    this.view.on("pointertap", tap);
    this.overlay.on("pointertap", tap);
    this.tag.view.on("pointertap", tap);
  }

  get at(): Tile {
    return this.walk.tile;
  }

  get arrived(): boolean {
    return this.walk.arrived;
  }

  /**
   * Being on the way there isn't enough; passing over the tile with another goal doesn't count
   * either.
   */
  isAt(spot: Tile): boolean {
    return this.arrived && sameTile(this.walk.goal, spot);
  }

  goTo(spot: Spot): void {
    this.walk.goTo(spot);
  }

  /**
   * Ends the waiting as well, so the figure shows from the next `update`.
   */
  appearAt(x: number, feetY: number, via: readonly Point[]): void {
    this.walk.appearAt(x, feetY, via);
    this.waiting = false;
  }

  /**
   * The walk keeps fractions; rounding here keeps the picture on whole pixels and gives all
   * readers the same place.
   */
  get x(): number {
    return Math.round(this.walk.px);
  }

  get y(): number {
    return Math.round(this.walk.py);
  }

  /** The figure itself, in office pixels. */
  get bounds(): Area {
    // At a y of 100 this begins at 92 for one who stands and at 95 for one who sits.
    return { x: this.x, y: this.y + this.top, w: 16, h: 24 };
  }

  /** The face of one who sits or is busy towards the reader: no name should lie on it, unless names are larger. */
  get face(): Area | null {
    // Null as well for one who turns its back, and where tags are drawn at another size than their
    // own.
    return (this.seated || this.doing) && this.walk.goal.facing !== "up" && this.lens.tag === ownSize(this.lens.scale)
      ? { x: this.x + 3, y: this.y + this.top + 4, w: 10, h: 7 }
      : null;
  }

  get head(): Area {
    return { x: this.x + 3, y: this.y + this.top, w: 10, h: 10 };
  }

  /** What decides where names and bubbles go: where these stay, so do those. */
  get standing(): readonly unknown[] {
    // A new list on each call, for comparing item by item. Anything new that should move names or
    // bubbles belongs in it, or they stay where they were.
    const { waiting, gathered, tag, floating, captionBox, x, y, seated, doing, walk, lens } = this;
    return [waiting, gathered, tag.box, floating.box, captionBox, x, y, seated, doing, walk.goal, lens.tag];
  }

  /** A subagent at its agent's desk has none: the agent's own carries the count. */
  get tagShownNow(): boolean {
    return this.gathered === null;
  }

  /** What floats at its head and makes way for names, in office pixels. */
  get bubbleBox(): Area | null {
    // The floating box is relative to the figure; `inOffice` adds the figure's place and passes
    // null through.
    return this.floating.movable ? this.inOffice(this.floating.box) : null;
  }

  /** A request larger than the office: it makes way for others of its kind alone. */
  get requestBox(): Area | null {
    return this.floating.large ? this.inOffice(this.floating.box) : null;
  }

  get captionBox(): Area | null {
    return this.inOffice(this.floating.captionBox);
  }

  private inOffice(box: Area | null): Area | null {
    return box && { ...box, x: this.x + box.x, y: this.y + box.y };
  }

  tagLabel(): string {
    // Eight letters of the label, then the count: "Researcher" with 3 subagents becomes "Research
    // x3".
    const count = this.subagents ? ` x${this.subagents}` : "";
    return `${this.label.slice(0, 8)}${count}`.slice(0, 12);
  }

  effect(): Effect {
    // In order of rank: reading beats the activity, and thinking shows while walking or standing
    // too. The other two effects need a seat.
    if (this.reading) return "reading";
    if (this.activity === "thinking") return "thought";
    if (!this.seated) return "";
    return this.activity === "running" ? "hologram" : this.activity === "implementing" ? "writing" : "";
  }

  /** The further seats around a desk stay without bubbles, or nobody could read any. */
  quiet(): boolean {
    // Without a seat at somebody's desk it counts as 0 and isn't quiet; the seats 0 and 1 still
    // speak.
    return (this.gathered ?? 0) >= 2;
  }

  /**
   * `moving` is read before the walk advances, so on arrival the figure is still drawn walking and
   * sits down in the next frame. Seat and `top` have to be settled before the drawing, which reads
   * both.
   */
  update(dtMs: number, t: number, lens: Lens): void {
    this.lens = lens;
    this.view.visible = !this.waiting;
    this.tag.view.visible = !this.waiting && this.tagShownNow;
    // The overlay has to be hidden here, as the line that otherwise decides on it isn't reached.
    if (this.waiting) {
      this.overlay.visible = false;
      return;
    }
    const moving = this.walk.moving;
    // The time may stand still over several frames; a figure at rest is then redrawn only if its
    // looks differ. After a moving frame `drawnAt` is NaN, which equals nothing, so the frame
    // after it isn't skipped.
    if (t === this.drawnAt && !moving && !this.looks.differs(...this.lookOf())) return;
    // Who has just arrived sits down in the next frame.
    this.drawnAt = moving ? Number.NaN : t;
    if (moving) this.walk.advance(dtMs);
    const settled = !moving && this.walk.arrived;
    this.seated = settled && this.walk.goal.seated && !this.leaving;
    this.top = this.seated ? SIT_Y : STAND_Y;
    this.drawBody(moving, settled, t);
    this.view.position.set(this.x, this.y);
    // Further down in the office means further in front, in one order with the furniture.
    this.view.zIndex = depthAt(this.y);
    this.overlay.position.set(this.x, this.y);
    this.drawFeet(t);
    this.drawArms(t);
    this.drawFloating(t);
    this.drawMarker(t);
    // Shown when either the bubble or the marker has something to show.
    this.overlay.visible = this.floating.view.visible || this.marker.shown > 0;
    if (this.tagShownNow) this.drawTag();
  }

  destroy(): void {
    this.view.destroy({ children: true });
    this.overlay.destroy({ children: true });
    this.tag.view.destroy({ children: true });
  }

  private overlayHolds(x: number, y: number): boolean {
    const { box } = this.floating;
    if (!box) return false;
    const top = box.y + this.bubbleDy;
    return x >= box.x && x < box.x + box.w && y >= top && y < top + box.h;
  }

  /** Which way the body looks, and whether its picture is mirrored. */
  private look(settled: boolean): { view: "front" | "back" | "side"; flip: boolean } {
    // On the way the walk's heading counts, at the goal the way its spot faces. There is one side
    // picture, mirrored for the left.
    if (!settled) return { view: this.walk.heading, flip: this.walk.heading === "side" && this.walk.flip };
    const { facing } = this.walk.goal;
    return { view: facing === "up" ? "back" : facing === "down" ? "front" : "side", flip: facing === "left" };
  }

  private drawBody(moving: boolean, settled: boolean, t: number): void {
    const { view, flip } = this.look(settled);
    // The step changes every 130 ms of the walk's own clock: at 130 it is `walk1`, at 260 `walk2`.
    const pose = moving ? (Math.floor(this.walk.clock / 130) % 2 ? "walk1" : "walk2") : this.seated ? "sit" : "stand";
    const asleep = this.activity === "asleep";
    // Eyes are shut for 140 ms out of every 4000.
    const blinks = (t + this.blinkPhase) % 4000 < 140;
    // Seen from behind there are no eyes, so a blink doesn't ask for another texture there.
    const closed = view !== "back" && (asleep || this.doing === "nap" || blinks);
    const gesture = moving ? "" : gestureOf(this.doing, this.ageAt(t));
    const { key, role } = this;
    if (this.worn.differs(role, view, pose, closed, gesture))
      this.body.wear(characterTexture({ key, role, view, pose, eyesClosed: closed, gesture }));
    // Mirroring turns the picture around its left edge; the shift by its width of 16 brings it
    // back over its place.
    this.body.scale.x = flip ? -1 : 1;
    this.body.x = flip ? 16 : 0;
    // One pixel down and up, changing every 700 ms. Walkers and sleepers don't breathe visibly.
    const breath = !moving && !asleep ? Math.floor((t + this.blinkPhase) / 700) % 2 : 0;
    // The absolute sine makes a row of bounces, up to 3 pixels high, one about every 534 ms.
    const hop = this.doing === "cheer" ? Math.round(3 * Math.abs(Math.sin(this.ageAt(t) / 170))) : 0;
    this.body.y = this.top + breath + (asleep && this.seated ? 1 : 0) - hop;
    this.armsDown = this.doing ? breath - hop : 0;
  }

  /** All that it is drawn from beside the time. */
  private lookOf(): readonly unknown[] {
    // Whatever the figure is drawn from has to be listed here. A field left out would not show on
    // a still figure until the time moves on.
    const { x, y, activity, detail, mode, reading, contextPct, subagents, gathered, selected, role, label } = this;
    const { leaving, doing, bubbleDy, captioned, lens, walk } = this;
    return [
      ...[x, y, activity, detail, mode, reading, contextPct, subagents, gathered, selected, role, label],
      ...[leaving, doing, bubbleDy, captioned, lens.scale, lens.tag, walk.goal],
    ];
  }

  /** How long it has been doing that: the office's small movements may be a little behind. */
  private ageAt(t: number): number {
    // A gesture that began after the present `t` counts as just begun instead of having a negative
    // age.
    return Math.max(0, t - this.doingAt);
  }

  private drawFeet(t: number): void {
    const mode = this.seated ? PLAIN : modeInfo(this.mode);
    const marked = mode !== PLAIN;
    // Stays 0 without a mode, as `wide` does without a selection, so that time alone doesn't
    // redraw plain feet.
    const march = marked ? Math.floor(t / 320) % 3 : 0;
    const wide = this.selected ? Math.floor(t / 400) % 2 : 0;
    if (!this.stood.differs(this.seated, this.selected, mode, march, wide)) return;
    const g = this.feet;
    g.clear();
    if (this.selected) {
      // The ring breathes: its rows are 14 wide from x 1, or 16 wide from x 0, and its sides move
      // out by one pixel along with them.
      for (const row of [13, 16]) g.rect(1 - wide, row, 14 + 2 * wide, 1, SELECTED);
      for (const x of [-wide, 15 + wide]) g.rect(x, 14, 1, 2, SELECTED);
    }
    // Six places with every third left empty. `march` 0 leaves out 3 and 6, 1 leaves out 2 and 5,
    // 2 leaves out 1 and 4, so the gaps run to the left.
    if (marked) for (let dot = 1; dot <= 6; dot++) if ((dot + march) % 3) g.rect(dot * 2, 17, 1, 1, mode.color);
    if (!this.seated) {
      g.rect(2, 14, 12, 3, 0x000000, 0.4);
      g.rect(4, 13, 8, 1, 0x000000, 0.25);
    }
    g.done();
  }

  private drawArms(t: number): void {
    if (this.dressed !== this.role) {
      this.dressed = this.role;
      this.colors = paletteFor(this.key, this.role);
    }
    const { facing } = this.walk.goal;
    // Facing up means turned to the desk, with the back to the reader.
    const types = this.seated && facing === "up" && TYPING.has(this.activity);
    const asks = this.activity === "permission";
    if (!types && !asks && !this.doing) {
      // An empty key with nothing to draw clears the arms left from before.
      this.arms.show("", 0, () => {});
      return;
    }
    const { view, flip } = this.look(this.walk.arrived);
    // The hands change every 110 ms, and every 420 ms for one who researches.
    const tap = types ? Math.floor(t / (this.activity === "researching" ? 420 : 110)) % 2 : 0;
    const wave = asks ? Math.floor(t / 260) % 2 : 0;
    const { doing, top } = this;
    const beat = beatOf(doing, this.ageAt(t));
    // Their sleeves and hands are their own, what they hold is like everybody's.
    const whose = types || asks ? `${this.key}/${this.role}/${types}${tap}/${asks}${wave}` : "";
    // The key has to name all that the drawing below reads, or old arms stay in place. `armsDown`
    // is passed beside it, so breathing moves the arms without a new key.
    this.arms.show(`${whose}/${doing}${beat}/${top}/${view}${flip}`, this.armsDown, (g) => {
      if (types) typing(g, top, this.colors, tap);
      if (asks) asking(g, top, this.colors, wave);
      if (doing) drawDoing(g, { doing, beat, top, view, flip });
    });
  }

  private drawFloating(t: number): void {
    const { activity, detail, reading, top, lens } = this;
    // Gathered anew each time from the state just settled, so the bubble knows nothing of the
    // figure itself.
    const told = {
      activity,
      effect: this.effect(),
      detail,
      reading,
      crowded: this.role !== "senior",
      quiet: this.quiet(),
      atDesk: this.seated && this.walk.goal.facing === "up",
      top,
      lens,
    };
    this.floating.update(told, this.bubbleDy, this.captioned, t);
  }

  private drawMarker(t: number): void {
    // Points out a selected figure with nothing to do; one who reads is left out, since a bubble
    // belongs there.
    const shown = this.selected && this.activity === "idle" && !this.reading;
    const bob = Math.floor(t / 300) % 2;
    this.marker.redraw(shown ? `${this.top}/${bob}` : "", (g) => {
      if (!shown) return;
      const y = this.top - 7 + bob;
      // The dark rows are wider by a pixel on each side and two high, beginning one pixel earlier.
      // The yellow arrow drawn over them keeps an outline: its top row covers x 5 to 11, the dark
      // one 4 to 12.
      for (const [row, w] of [9, 9, 7, 5, 3].entries()) g.rect(8 - Math.floor(w / 2), y - 1 + row, w, 2, INK);
      for (const [row, w] of [7, 5, 3, 1].entries()) g.rect(8 - Math.floor(w / 2), y + row, w, 1, SELECTED);
    });
  }

  private drawTag(): void {
    const { x, y, label, subagents, role, selected, mode, contextPct } = this;
    const { scale, tag } = this.lens;
    // The tag's text, colour and place follow from these values alone, so equal ones need no new
    // drawing.
    if (!this.named.differs(x, y, label, subagents, role, selected, mode, contextPct, scale, tag)) return;
    const color = selected ? SELECTED : role === "boss" ? 0xf2c230 : 0xe4e4ee;
    // A subagent's name says little: it leaves the room to the agents'.
    const lens = role === "intern" ? { scale, tag: ownSize(scale) } : this.lens;
    this.tag.show({ text: this.tagLabel(), color, selected, mode, contextPct, lens });
    // Hangs from the middle of the 16 pixels' width, just below the feet.
    this.tag.hang({ x: x + 8, y: y + 17 }, lens);
  }
}
