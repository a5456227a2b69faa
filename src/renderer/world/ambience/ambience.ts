import { Container, Sprite, Texture } from "pixi.js";
import { INK } from "../../pixel/palette";
import { frontLights } from "../furniture/front";
import { OFFICE, TILE } from "../layout";
import { drawLampGlows, groundsArea, lampArea, NEAR_LAMPS } from "../outside/grounds";
import { ellipse, type Paint } from "../paint";
import { LivePaint, still } from "../surface";
import { lightStrength, outsideLight, type Phase, phaseOf, tintFor } from "./light";

const FAR = 2400;
const WARM = 0xf6d27a;
const RINGS = 8;
const PANE = { w: 12, h: 20 };

const SKY: Record<Phase, [number, number]> = {
  dawn: [0x5a4a7a, 0xd89a78],
  day: [0x6aaee0, 0xbfe4f6],
  dusk: [0x4a3a7a, 0xe0805a],
  night: [0x10122a, 0x2a2a5a],
};

function drawPane(g: Paint, x: number, y: number, phase: Phase): void {
  const [upper, lower] = SKY[phase];
  g.rect(x, y, PANE.w, PANE.h, INK);
  g.rect(x + 1, y + 1, 10, 8, upper);
  g.rect(x + 1, y + 9, 10, 7, lower);
  if (phase === "night") {
    for (const [sx, sy] of [
      [2, 3],
      [8, 5],
      [6, 2],
      [9, 11],
    ] as const)
      g.rect(x + sx, y + sy, 1, 1, 0xf4f4ff);
    g.rect(x + 8, y + 3, 2, 2, 0xf8f0c8);
  } else if (phase === "day") g.rect(x + 7, y + 3, 3, 3, 0xffe27a);
  else g.rect(x + (phase === "dusk" ? 4 : 3), y + 11, 4, 3, 0xffc860);
  g.rect(x + 5, y + 1, 1, 15, INK);
  g.rect(x + 1, y + 8, 10, 1, INK);
  g.rect(x - 1, y + 17, PANE.w + 2, 3, INK);
  g.rect(x, y + 17, PANE.w, 2, 0xc89460);
  g.rect(x, y + 17, PANE.w, 1, 0xe8bc80);
}

/** The pools of light that lie over the desks, the table, the lounge and the kitchen. */
function drawPools(g: Paint, strength: number): void {
  const pool = (x: number, y: number, rx: number, ry: number) => {
    for (let k = RINGS; k > 0; k--)
      ellipse(g, x, y, (rx * k) / RINGS, (ry * k) / RINGS, WARM, (0.32 / RINGS) * strength);
  };
  for (const { kind, x, y, w, h } of OFFICE.furniture) {
    if (kind === "desk") pool(x * TILE + 16, y * TILE + 8, 40, 26);
    if (kind === "meeting") pool((x + w / 2) * TILE, (y + h / 2) * TILE, 56, 30);
  }
  pool(376, 144, 70, 50);
  pool(384, 232, 60, 28);
  // What shines by itself: the desk lamps' shades, the windows and lamps of the front.
  for (const { kind, x, y } of OFFICE.furniture)
    if (kind === "desk") ellipse(g, x * TILE + 28, y * TILE - 3, 6, 5, 0xffe9a0, 0.3 * strength);
  for (const { x, y, w, h } of frontLights(OFFICE.map)) g.rect(x, y, w, h, 0xffb840, 0.75 * strength);
  for (const x of NEAR_LAMPS) g.rect(x - 2, 262, 6, 3, 0xffb840, 0.7 * strength);
  // The television and the arcades colour what is before them.
  g.rect(20 * TILE + 3, 4, 74, 22, 0x38202c, strength);
  for (const [x, color] of [
    [360, 0xc85a70],
    [436, 0x5a70d0],
    [456, 0x5a70d0],
  ] as const)
    for (let k = 4; k > 0; k--) ellipse(g, x, 50, (x > 400 ? 3 : 12) * k, 4 * k, color, 0.06 * strength);
}

/** By day the sun falls through the windows onto the floor. */
function drawSunbeams(g: Paint): void {
  for (const { kind, x } of OFFICE.decor)
    if (kind === "window")
      for (let row = 0; row < 34; row++) {
        const left = x * TILE + 4 - Math.floor(row / 2);
        const alpha = 0.13 * (1 - row / 44);
        g.rect(left, 2 * TILE + row, 5, 1, 0xffe8b0, alpha);
        g.rect(left + 6, 2 * TILE + row, 5, 1, 0xffe8b0, alpha);
      }
}

/** A sheet of one colour whose strength drifts toward what the hour asks. */
class Sheet extends Sprite {
  private shown = 0;

  constructor(x: number, y: number, w: number, h: number) {
    super(Texture.WHITE);
    this.position.set(x, y);
    this.scale.set(w, h);
    this.eventMode = "none";
    this.alpha = 0;
    this.visible = false;
  }

  drift(light: { color: number; alpha: number } | null, dtMs: number, ms: number): void {
    const target = light?.alpha ?? 0;
    this.shown += (target - this.shown) * Math.min(1, dtMs / ms);
    if (light) this.tint = light.color;
    const alpha = this.shown <= 0.004 ? 0 : Math.round(this.shown * 250) / 250;
    if (alpha === this.alpha) return;
    this.alpha = alpha;
    // A sheet that shows nothing would still be painted over everything.
    this.visible = alpha > 0;
  }
}

/** Lights the office and its grounds by the hour. */
export class Ambience {
  /** Over the grounds and the street, under the office. */
  readonly outside = new Container({ eventMode: "none", interactiveChildren: false });
  readonly windows = new LivePaint();
  readonly tint = new Sheet(0, 0, OFFICE.map.w * TILE, OFFICE.map.h * TILE);
  readonly lights = new Container({ eventMode: "none", interactiveChildren: false });
  private readonly add: Sheet;
  private readonly dim: Sheet;
  private readonly glow: Sprite;
  private lit = "";

  constructor() {
    const grounds = groundsArea(OFFICE.map);
    const { x, y, w, h } = grounds;
    this.add = new Sheet(x - FAR, y - FAR, w + 2 * FAR, h + 2 * FAR);
    this.dim = new Sheet(x - FAR, y - FAR, w + 2 * FAR, h + 2 * FAR);
    this.add.blendMode = "add";
    this.glow = still(lampArea(OFFICE.map), drawLampGlows);
    this.outside.addChild(this.add, this.dim, this.glow);
    this.windows.zIndex = 1;
  }

  /** `live` is off while the office's life rests: then it looks like a clear noon inside. */
  update(dtMs: number, hour: number, live: boolean): void {
    this.tint.drift(tintFor(hour), dtMs, 600);
    const light = live ? outsideLight(hour) : null;
    this.add.drift(light?.add ?? null, dtMs, 800);
    this.dim.drift(light?.dim ?? null, dtMs, 800);
    this.glow.visible = light?.lamps ?? false;
    const phase = phaseOf(hour);
    this.windows.redraw(phase, (g) => {
      for (const { kind, x } of OFFICE.decor) if (kind === "window") drawPane(g, x * TILE + 2, 5, phase);
    });
    this.light(live ? lightStrength(hour) : 0, live && phase === "day");
  }

  private light(strength: number, sun: boolean): void {
    const key = `${strength}/${sun}`;
    if (key === this.lit) return;
    this.lit = key;
    for (const old of this.lights.removeChildren()) old.destroy({ texture: true, textureSource: true });
    const inside = { x: TILE, y: 0, w: (OFFICE.map.w - 2) * TILE, h: OFFICE.map.h * TILE };
    const shone: Sprite[] = [];
    if (strength) shone.push(still(inside, (g) => drawPools(g, strength)));
    if (sun) shone.push(still({ x: 60, y: 2 * TILE, w: 80, h: 34 }, drawSunbeams));
    for (const sprite of shone) {
      sprite.blendMode = "add";
      this.lights.addChild(sprite);
    }
  }
}
