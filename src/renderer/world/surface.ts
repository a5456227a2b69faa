import { Container, Sprite, Texture } from "pixi.js";
import type { Area, Paint } from "./paint";
import { pixelPaint } from "./pixelPaint";

/** A canvas-made texture that keeps its pixels square at any size. */
export function crispTexture(canvas: HTMLCanvasElement): Texture {
  const texture = Texture.from(canvas, true);
  texture.source.scaleMode = "nearest";
  return texture;
}

/**
 * Paints a canvas of that area. The office has hundreds of thousands of rectangles, most of them a pixel or two: filling
 * them here takes two thirds of the time of that many calls of the browser.
 */
export function paintedCanvas(area: Area, draw: (g: Paint) => void): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.width = area.w;
  canvas.height = area.h;
  const context = canvas.getContext("2d")!;
  const picture = context.createImageData(area.w, area.h);
  draw(pixelPaint(new Uint32Array(picture.data.buffer), area));
  context.putImageData(picture, 0, 0);
  return canvas;
}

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
    for (const value of [x, y, w, h, color, alpha * 64]) this.sum = (Math.imul(this.sum, 31) + Math.round(value)) | 0;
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
