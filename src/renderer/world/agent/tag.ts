import { Container, Rectangle, type Texture } from "pixi.js";
import { modeInfo } from "../../../shared/modes";
import { textWidth } from "../../pixel/font";
import { type Area, type Paint, write } from "../paint";
import { painted } from "../surface";
import { cached, Picture, pixelTexture } from "../textures";
import type { Lens } from "../zoom";
import type { Point } from "./walk";

const LETTER_H = 5;
const GAUGE_H = 2;
const BADGE_W = 8;
const PLATE = 0x0c0a12;

function badgeTexture(mode: string | undefined): Texture | null {
  const { id, color, glyph } = modeInfo(mode);
  if (!glyph) return null;
  const rows = ["ppppppp", ...glyph.map((row) => `p${row.replaceAll(".", "p")}p`), "#######"];
  return pixelTexture(rows, { p: PLATE, "#": color }, `mode/${id}`);
}

/** A name on its plate, over the gauge, in pixels of which a letter's have so many and the lines beside them so few. */
interface Plate {
  text: string;
  color: number;
  framed: boolean;
  contextPct: number | null;
  letter: number;
  line: number;
}

function sizeOf({ text, contextPct, letter, line }: Plate) {
  const plateH = LETTER_H * letter + 2 * line;
  return { w: textWidth(text) * letter + 4 * line, plateH, h: plateH + (contextPct === null ? 0 : GAUGE_H * line) };
}

function drawPlate(g: Paint, plate: Plate): void {
  const { text, color, framed, contextPct, letter, line } = plate;
  const { w, plateH, h } = sizeOf(plate);
  g.rect(0, 0, w, plateH, PLATE, 0.82);
  write(g, text, 2 * line, line, color, letter);
  if (contextPct !== null) {
    const share = Math.max(0, Math.min(100, contextPct));
    g.rect(0, plateH, w, GAUGE_H * line, PLATE, 0.9);
    const bar = share > 80 ? 0xd83a3a : share > 60 ? 0xf2c230 : 0x5f9e5f;
    const long = Math.max(1, Math.round((w * share) / 100 / letter));
    g.rect(0, plateH, long * letter, line, bar);
  }
  if (!framed) return;
  for (const y of [-line, h]) g.rect(-line, y, w + 2 * line, line, color);
  for (const x of [-line, w]) g.rect(x, 0, line, h, color);
}

interface TagState {
  text: string;
  color: number;
  /** Framed, to be found at a glance also where a chair hides the ring around the feet. */
  selected: boolean;
  mode: string | undefined;
  contextPct: number | null;
  lens: Lens;
}

/** The name under a figure, with its context gauge and the badge of its permission mode. */
export class Tag {
  readonly view = new Container({ cursor: "pointer", eventMode: "static", interactiveChildren: false });
  /** What it takes up in office pixels, as last placed: some air at its end and below keeps names apart. */
  box: Area = { x: 0, y: 0, w: 0, h: 0 };
  private readonly plate = new Picture();
  private readonly badge = new Picture();
  private readonly size = new Rectangle();
  private key = "";
  /** Between it and the next name below. */
  private air = 1;

  constructor() {
    this.view.addChild(this.plate, this.badge);
    this.view.hitArea = this.size;
  }

  show({ text, color, selected, mode, contextPct, lens }: TagState): void {
    // Only the letters need to be large: beside them the rest may stay as small as the office, on whole pixels of the
    // display. So names in a crowd stay near their people.
    const large = lens.tag >= 2 * lens.scale;
    const [letter, line] = large ? [lens.tag, Math.floor(lens.tag / 2)] : [1, 1];
    const look = `${text}/${color}/${selected}/${contextPct}/${letter}`;
    const key = `${look}/${mode}`;
    if (key === this.key) return;
    this.key = key;
    const plate = { text, color, framed: selected, contextPct, letter, line };
    const { w, h } = sizeOf(plate);
    const edge = selected ? line : 0;
    const area = { x: -edge, y: -edge, w: w + 2 * edge, h: h + 2 * edge };
    this.plate.wear(cached(`tag/${look}`, () => painted(area, (g) => drawPlate(g, plate))));
    this.plate.scale.set(1 / letter);
    this.plate.position.set(-edge / letter);
    const fine = line / letter;
    this.air = fine;
    const texture = badgeTexture(mode);
    this.badge.visible = Boolean(texture);
    if (texture) this.badge.wear(texture);
    this.badge.scale.set(fine);
    this.badge.x = -BADGE_W * fine;
    const left = texture ? BADGE_W * fine : 0;
    this.size.x = -left;
    this.size.width = w / letter + left;
    this.size.height = h / letter;
  }

  /** Hangs it with its middle under a point of the office, on whole pixels of the display. */
  hang({ x, y }: Point, { scale, tag }: Lens): void {
    const width = this.size.width + this.size.x;
    const left = Math.round(x * scale - (width * tag) / 2) / scale;
    const top = Math.round(y * scale) / scale;
    const zoom = tag / scale;
    this.box = {
      x: left + this.size.x * zoom,
      y: top,
      w: (this.size.width + 1) * zoom,
      h: (this.size.height + this.air) * zoom,
    };
    this.view.scale.set(zoom);
    this.view.position.set(left, top);
  }
}
