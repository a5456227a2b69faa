import { Container, Rectangle, type Texture } from "pixi.js";
import { modeInfo } from "../../../shared/modes";
import { textWidth } from "../../pixel/font";
import type { Area } from "../paint";
import { LivePaint } from "../surface";
import { Picture, pixelTexture, textTexture } from "../textures";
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
  private readonly plate = new LivePaint();
  private readonly label = new Picture();
  private readonly badge = new Picture();
  private readonly size = new Rectangle();
  private key = "";
  /** Between it and the next name below. */
  private air = 1;

  constructor() {
    this.view.addChild(this.plate, this.label, this.badge);
    this.view.hitArea = this.size;
  }

  show({ text, color, selected, mode, contextPct, lens }: TagState): void {
    // Only the letters need to be large: beside them the rest may stay as small as the office, on whole pixels of the
    // display. So names in a crowd stay near their people.
    const large = lens.tag >= 2 * lens.scale;
    const fine = large ? Math.floor(lens.tag / 2) / lens.tag : 1;
    const key = `${text}/${color}/${selected}/${mode}/${contextPct}/${fine}`;
    if (key === this.key) return;
    this.key = key;
    this.air = fine;
    const width = textWidth(text) + 4 * fine;
    const plateH = LETTER_H + 2 * fine;
    this.label.wear(textTexture(text, color));
    this.label.position.set(2 * fine, fine);
    this.plate.clear();
    this.plate.rect(0, 0, width, plateH, PLATE, 0.82);
    if (contextPct !== null) {
      const share = Math.max(0, Math.min(100, contextPct));
      this.plate.rect(0, plateH, width, GAUGE_H * fine, PLATE, 0.9);
      const bar = share > 80 ? 0xd83a3a : share > 60 ? 0xf2c230 : 0x5f9e5f;
      this.plate.rect(0, plateH, Math.max(1, Math.round((width * share) / 100)), fine, bar);
    }
    const height = plateH + (contextPct === null ? 0 : GAUGE_H * fine);
    if (selected) {
      for (const y of [-fine, height]) this.plate.rect(-fine, y, width + 2 * fine, fine, color);
      for (const x of [-fine, width]) this.plate.rect(x, 0, fine, height, color);
    }
    this.plate.done();
    const texture = badgeTexture(mode);
    this.badge.visible = Boolean(texture);
    if (texture) this.badge.wear(texture);
    this.badge.scale.set(fine);
    this.badge.x = -BADGE_W * fine;
    const left = texture ? BADGE_W * fine : 0;
    this.size.x = -left;
    this.size.width = width + left;
    this.size.height = height;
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
