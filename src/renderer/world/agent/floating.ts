import { Container, type Texture } from "pixi.js";
import type { AgentActivity } from "../../../shared/agents";
import { ICONS } from "../../pixel/activityIcons";
import { type Colors, INK } from "../../pixel/palette";
import { readingCaption } from "../../state/fold";
import type { Area } from "../paint";
import { LivePaint } from "../surface";
import { Picture, pixelTexture } from "../textures";
import type { Lens } from "../zoom";
import { captionTexture, type Effect, pillTexture, plateTexture, SCENES, type Scene } from "./effects";

const CAPTION_H = 7;

/** What a figure has to say of itself just now. */
interface Told {
  activity: AgentActivity;
  effect: Effect;
  detail: string | undefined;
  reading: string | undefined;
  /** Others sit around it, so that it keeps itself small. */
  crowded: boolean;
  /** One of so many that only a scene shows. */
  quiet: boolean;
  /** Seated and seen from behind: what would float over the head stands beside it, clear of the monitor. */
  atDesk: boolean;
  /** The body's top line. */
  top: number;
  lens: Lens;
}

/** What floats at a figure's head: the bubble with its activity's icon, or a larger scene in its place. */
export class Floating {
  readonly view = new Container();
  /** In the figure's cell, before it is moved. */
  box: Area | null = null;
  /** Whether it makes way for names. A scene beside a desk stays there, and a large request beside who asks. */
  movable = false;
  /** Whether it is a request much larger than the office. */
  large = false;
  captionBox: Area | null = null;
  private readonly leader = new LivePaint();
  private readonly plate = new Picture();
  private readonly live = new LivePaint();
  private readonly caption = new Picture();

  constructor() {
    this.view.addChild(this.leader, this.plate, this.live, this.caption);
  }

  /** Moved up by `dy`; the caption gives way to names as well. */
  update(told: Told, dy: number, captioned: boolean, t: number): void {
    const texture = plateOf(told, t);
    const scene = sceneOf(told);
    // Where the office is small, a request is as large as the names: it must be seen at a glance.
    const zoom = told.activity === "permission" && !told.effect ? told.lens.tag / told.lens.scale : 1;
    this.view.visible = texture !== null;
    if (!texture) {
      this.box = null;
      this.captionBox = null;
      this.movable = false;
      this.large = false;
      return;
    }
    this.plate.wear(texture);
    this.plate.scale.set(zoom);
    this.box = placed(told, texture.width * zoom, texture.height * zoom);
    this.large = zoom >= 1.5;
    this.movable = !this.large && !(scene && (told.atDesk || told.crowded));
    const { x } = this.box;
    const y = this.box.y + dy + (told.effect ? 0 : Math.round(Math.sin(t / 400)));
    this.plate.position.set(x, y);
    this.live.position.set(x, y);
    this.live.alpha = told.effect === "hologram" ? 0.85 + 0.15 * Math.sin(t / 37) * Math.sin(t / 91) : 1;
    this.drawLeader(dy, told.top);
    this.live.redraw(scene ? `${told.effect}/${scene.w}/${told.atDesk}/${Math.floor(t / scene.beat)}` : "", (g) => {
      if (!scene) return;
      scene.live(g, t);
      if (told.effect === "thought") for (const puff of tail(scene, told.atDesk)) g.rect(...puff);
    });
    this.drawCaption(told, captioned);
  }

  private drawLeader(dy: number, top: number): void {
    const from = this.box && dy < 0 ? this.box.y + dy + this.box.h + 1 : top;
    this.leader.redraw(from < top ? `${from}/${top}` : "", (g) => {
      for (let y = from; y < top; y += 2) g.rect(8, y, 1, 1, 0xffffff);
    });
  }

  private drawCaption({ effect, detail, crowded }: Told, captioned: boolean): void {
    const has = this.box && !crowded && (effect === "hologram" || effect === "writing");
    this.captionBox = null;
    this.caption.visible = Boolean(has && captioned);
    if (!has) return;
    const texture = captionTexture(effect, detail);
    const { x, y } = this.box!;
    this.captionBox = { x, y: y - CAPTION_H, w: texture.width, h: CAPTION_H };
    this.caption.wear(texture);
    this.caption.position.set(x, y - CAPTION_H);
  }
}

function sceneOf({ effect, crowded }: Told): Scene | null {
  return effect && effect !== "reading" ? SCENES[effect][crowded ? "small" : "large"] : null;
}

function plateOf({ activity, effect, reading, crowded, quiet }: Told, t: number): Texture | null {
  if (effect === "reading") return pillTexture(readingCaption(reading!));
  if (effect) return plateTexture(effect, crowded ? "small" : "large");
  if (activity === "idle" || quiet) return null;
  return bubbleTexture(activity, activity === "permission" ? 1 + (Math.floor(t / 300) % 2) : 0);
}

function placed({ effect, atDesk, crowded, top }: Told, w: number, h: number): Area {
  // A bubble's own tail reaches the head; a thought's puffs need room.
  const gap = effect === "thought" && !crowded ? 3 : 0;
  if (!atDesk) return { x: 8 - Math.floor(w / 2), y: top - h - gap, w, h };
  if (effect && !crowded) return { x: 17, y: top - 1, w, h };
  return { x: 16, y: top + 11 - h, w, h };
}

/** The puffs between a thought and its head. */
function tail({ w, h }: Scene, atDesk: boolean): [number, number, number, number, number][] {
  const [x, y] = atDesk ? [-1, h - 5] : [Math.floor(w / 2) - 3, h];
  return [
    [x - 1, y - 1, 4, 4, INK],
    [x, y, 2, 2, 0x6a58a8],
  ];
}

const BUBBLE_COLORS: readonly Colors[] = [
  { o: INK, w: 0xf6f6fa, "#": INK },
  { o: INK, w: 0xe03c3c, "#": 0xffffff },
  { o: INK, w: 0xffa094, "#": 0x6a0c18 },
];

/** An activity's icon in its speech bubble; a request blinks between two alarms. */
function bubbleTexture(activity: AgentActivity, alarm: number): Texture {
  const inside = ["wwwwwwwwwww", ...ICONS[activity].map((row) => `ww${row.replaceAll(".", "w")}ww`)];
  const rows = [
    ".ooooooooooo.",
    ...[...inside, "wwwwwwwwwww", "wwwwwwwwwww"].map((row) => `o${row}o`),
    ".ooooooooooo.",
    ".....ooo.....",
    "......o......",
  ];
  return pixelTexture(rows, BUBBLE_COLORS[alarm]!, `icon/${activity}/${alarm}`);
}
