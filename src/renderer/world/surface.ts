import { Container, Sprite, Texture } from "pixi.js";
import { canvasOf } from "../pixel/canvas";
import type { Area, Paint } from "./paint";
import { pixelPaint } from "./pixelPaint";

/** A canvas-made texture that keeps its pixels square at any size. */
export function crispTexture(canvas: HTMLCanvasElement): Texture {
  const texture = Texture.from(canvas, true);
  texture.source.scaleMode = "nearest";
  return texture;
}

/**
 * Paints that area. The office has hundreds of thousands of rectangles, most of them a pixel or two: filling them here
 * takes two thirds of the time of that many calls of the browser.
 */
export function painted(area: Area, draw: (g: Paint) => void): ImageData {
  const picture = new ImageData(area.w, area.h);
  draw(pixelPaint(new Uint32Array(picture.data.buffer), area));
  return picture;
}

export const paintedCanvas = (area: Area, draw: (g: Paint) => void): HTMLCanvasElement => canvasOf(painted(area, draw));

/** Scenery that never changes: painted once, then one picture. */
export function still(area: Area, draw: (g: Paint) => void): Sprite {
  const sprite = new Sprite(crispTexture(paintedCanvas(area, draw)));
  sprite.position.set(area.x, area.y);
  sprite.eventMode = "none";
  return sprite;
}

/**
 * What changes while one looks. Its rectangles are kept and moved rather than made anew: `clear`, draw, `done`.
 * A rectangle that is not needed shrinks to nothing, which costs the renderer less than taking it out.
 */
export class LivePaint extends Container implements Paint {
  /** One number for all that it shows, and how far that reaches. */
  sum = 0;
  readonly reach = { left: 0, top: 0, right: 0, bottom: 0 };
  private used = 0;
  /** How many of its rectangles show. */
  shown = 0;

  constructor() {
    super();
    this.eventMode = "none";
    this.interactiveChildren = false;
  }

  clear(): void {
    this.used = 0;
    this.sum = 0;
    Object.assign(this.reach, { left: 0, top: 0, right: 0, bottom: 0 });
  }

  rect(x: number, y: number, w: number, h: number, color: number, alpha = 1): void {
    let sprite = this.children[this.used] as Sprite | undefined;
    if (!sprite) {
      sprite = new Sprite(Texture.WHITE);
      this.addChild(sprite);
    }
    this.used++;
    this.count(x);
    this.count(y);
    this.count(w);
    this.count(h);
    this.count(color);
    this.count(alpha * 64);
    const { reach } = this;
    const first = this.used === 1;
    reach.left = first ? x : Math.min(reach.left, x);
    reach.top = first ? y : Math.min(reach.top, y);
    reach.right = first ? x + w : Math.max(reach.right, x + w);
    reach.bottom = first ? y + h : Math.max(reach.bottom, y + h);
    sprite.position.set(x, y);
    sprite.scale.set(w, h);
    sprite.tint = color;
    sprite.alpha = alpha;
  }

  private count(value: number): void {
    this.sum = (Math.imul(this.sum, 31) + Math.round(value)) | 0;
  }

  done(): void {
    for (let i = this.used; i < this.shown; i++) this.children[i]!.scale.set(0, 0);
    this.shown = this.used;
  }

  /** Draws afresh only when what is shown has another key than the last time. */
  redraw(key: string, draw: (g: Paint) => void): void {
    if (key === this.key) return;
    this.key = key;
    this.clear();
    draw(this);
    this.done();
  }
  private key = "";
}
