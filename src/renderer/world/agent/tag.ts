import { Container, type Texture } from "pixi.js";
import { modeInfo } from "../../../shared/modes";
import { textWidth } from "../../pixel/font";
import { LivePaint } from "../surface";
import { Picture, pixelTexture, textTexture } from "../textures";

export const TAG_H = 7;
const PLATE = 0x0c0a12;

function badgeTexture(mode: string | undefined): Texture | null {
  const { id, color, glyph } = modeInfo(mode);
  if (!glyph) return null;
  const rows = ["ppppppp", ...glyph.map((row) => `p${row.replaceAll(".", "p")}p`), "#######"];
  return pixelTexture(rows, { p: PLATE, "#": color }, `mode/${id}`);
}

export interface TagState {
  text: string;
  color: number;
  mode: string | undefined;
  contextPct: number | null;
}

/** The name under a figure, with its context gauge and the badge of its permission mode. */
export class Tag {
  readonly view = new Container({ eventMode: "none", interactiveChildren: false });
  private readonly plate = new LivePaint();
  private readonly label = new Picture();
  private readonly badge = new Picture();
  private key = "";

  constructor() {
    this.label.position.set(2, 1);
    this.badge.position.set(-8, 0);
    this.view.addChild(this.plate, this.label, this.badge);
  }

  show({ text, color, mode, contextPct }: TagState): void {
    const key = `${text}/${color}/${mode}/${contextPct}`;
    if (key === this.key) return;
    this.key = key;
    const width = textWidth(text) + 4;
    this.label.wear(textTexture("label", text, color));
    this.plate.clear();
    this.plate.rect(0, 0, width, TAG_H, PLATE, 0.82);
    if (contextPct !== null) {
      const share = Math.max(0, Math.min(100, contextPct));
      this.plate.rect(0, TAG_H, width, 2, PLATE, 0.9);
      const bar = share > 80 ? 0xe8483c : share > 60 ? 0xf2c230 : 0x6fbf6a;
      this.plate.rect(0, TAG_H, Math.max(1, Math.round((width * share) / 100)), 1, bar);
    }
    this.plate.done();
    const texture = badgeTexture(mode);
    this.badge.visible = Boolean(texture);
    if (texture) this.badge.wear(texture);
  }
}
