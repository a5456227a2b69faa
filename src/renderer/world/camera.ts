import { OFFICE, TILE } from "./layout";
import { clamp, MAX_ZOOM, MIN_ZOOM, nextZoom } from "./zoom";

/** Art pixels of grounds shown above and below the building in the default framing. */
const BAND = { north: 70, south: 44 };
/** What of the bands has to be in sight: the signs, and a bit of the street. */
const GROUNDS = 88;
const MARGIN = 12;
const PAN_X = 48;
const PAN_Y = 24;
const WIDTH = OFFICE.map.w * TILE;
const HEIGHT = OFFICE.map.h * TILE;

/** What can be seen, in device pixels; `ratio` is how many of them make one of the page's. */
export interface Stage {
  w: number;
  h: number;
  ratio: number;
}

export interface Placed {
  scale: number;
  x: number;
  y: number;
}

/**
 * The largest whole scale at which the building fits with some of its grounds. Its outer walls may lie outside the view,
 * and what covers the view's bottom only takes from the grounds: else the figures would often be tiny.
 */
export function sceneScale(w: number, h: number, covered = 0): number {
  const [across, down] = [w / (WIDTH - 2 * TILE), Math.min(h / (HEIGHT + GROUNDS), (h - covered) / HEIGHT)];
  return Math.max(MIN_ZOOM, Math.floor(Math.min(across, down)));
}

/** The scale at which the building alone fills the view. */
export function officeScale(w: number, h: number): number {
  return Math.max(MIN_ZOOM, Math.min(w / (WIDTH + MARGIN), h / (HEIGHT + MARGIN)));
}

/** One axis: centred when everything fits, else moved by the pan, with no edge coming inside the view. */
function along(view: number, focus: number, scale: number, [from, to]: [number, number], pan: number) {
  const centred = view / 2 - focus * scale;
  if ((to - from) * scale <= view) return { at: centred, pan: 0 };
  const at = clamp(centred + pan, view - to * scale, -from * scale);
  return { at, pan: at - centred };
}

/** Where the office stands in the view: framing, zoom and pan, all in device pixels. */
export class Camera {
  private zoom: number | null = null;
  private mode: "scene" | "office" = "scene";
  private pan = { x: 0, y: 0 };
  private inset = 0;

  constructor(
    private readonly stage: () => Stage,
    private readonly place: (placed: Placed) => void,
  ) {}

  private view(): { w: number; h: number; covered: number } {
    const { w, h, ratio } = this.stage();
    const covered = Math.round(this.inset * ratio);
    return { w, h: Math.max(1, h - covered), covered };
  }

  private scale(): number {
    const { w, h, covered } = this.view();
    return clamp(this.zoom ?? sceneScale(w, h + covered, covered), MIN_ZOOM, MAX_ZOOM);
  }

  zoomBy(dir: number): void {
    const now = this.scale();
    const next = nextZoom(now, dir);
    this.pan = { x: (this.pan.x * next) / now, y: (this.pan.y * next) / now };
    this.zoom = next;
    this.layout();
  }

  fitOffice(): void {
    const { w, h } = this.view();
    this.mode = "office";
    this.pan = { x: 0, y: 0 };
    this.zoom = officeScale(w, h);
    this.layout();
  }

  resetView(): void {
    this.mode = "scene";
    this.pan = { x: 0, y: 0 };
    this.zoom = null;
    this.layout();
  }

  /** The page's pixels at the bottom that something else covers. */
  setInset(px: number): void {
    const inset = Math.max(0, Math.round(px));
    if (inset === this.inset) return;
    this.inset = inset;
    const { w, h } = this.view();
    if (this.mode === "office") this.zoom = officeScale(w, h);
    this.layout();
  }

  drag(dx: number, dy: number): void {
    this.pan = { x: this.pan.x + dx, y: this.pan.y + dy };
    this.layout();
  }

  layout(): void {
    const { w, h } = this.view();
    const scale = this.scale();
    const focusY = HEIGHT / 2 + (this.mode === "office" ? 0 : (BAND.south - BAND.north) / 2);
    const across = along(w, WIDTH / 2, scale, [-PAN_X, WIDTH + PAN_X], this.pan.x);
    const down = along(h, focusY, scale, [-BAND.north - PAN_Y, HEIGHT + BAND.south + PAN_Y], this.pan.y);
    this.pan = { x: across.pan, y: down.pan };
    this.place({ scale, x: Math.round(across.at), y: Math.round(down.at) });
  }
}
