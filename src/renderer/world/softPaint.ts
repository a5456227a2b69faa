/*
 * Repaints the changed parts of a scene on a 2D canvas. `paint` clips to the given areas, covers
 * them with the ground colour, then goes through the list in order, later entries over earlier
 * ones, and skips what touches no area. An entry ends as filled rectangles, a repeated pattern or
 * a copied picture. The colour, opacity and blend mode last set are remembered, so a change to the
 * context that bypasses these fields makes later entries come out wrong.
 */
import { Texture, TilingSprite } from "pixi.js";
import { cssColor } from "../pixel/canvas";
import { Latest } from "./latest";
import { type Box, boxAt, type Drawn, meet } from "./sceneChanges";
import { LivePaint } from "./surface";

/**
 * The transform belongs to the pattern, so the last one told is kept beside it, not in the
 * painter.
 */
const patterns = new WeakMap<object, { pattern: CanvasPattern; at: Latest }>();

const pictureOf = (texture: Texture) => texture.source.resource as HTMLCanvasElement;

/** Paints scenes on a canvas. It knows what it last asked of it: asking again costs as much as painting a rectangle. */
export class SoftPaint {
  private readonly colors = new Map<number, string>();
  private areas: readonly Box[] = [];
  private color = -1;
  private alpha = 1;
  private adds = false;

  constructor(private readonly context: CanvasRenderingContext2D) {}

  /** Paints these areas of a scene, which don't meet, and nothing beside them. */
  paint(areas: readonly Box[], drawn: readonly Drawn[], ground: number): void {
    if (!areas.length) return;
    const { context } = this;
    this.areas = areas;
    // These three must match what the context holds after the last `restore`; -1 is no colour, so
    // the first `dye` sets the fill.
    this.color = -1;
    this.alpha = 1;
    this.adds = false;
    // Without this and `restore`, each new clip would only narrow the one before.
    context.save();
    context.imageSmoothingEnabled = false;
    context.beginPath();
    for (const { left, top, right, bottom } of areas) context.rect(left, top, right - left, bottom - top);
    context.clip();
    this.dye(ground, 1);
    for (const area of areas) this.fill(area);
    for (const one of drawn) if (this.shows(one.box)) this.draw(one);
    context.restore();
  }

  /** A plain loop: asked for everything in the office. */
  private shows(box: Box): boolean {
    for (const area of this.areas) if (meet(box, area)) return true;
    return false;
  }

  private draw(one: Drawn): void {
    const { node, box, alpha, texture } = one;
    if (one.adds !== this.adds) {
      this.adds = one.adds;
      this.context.globalCompositeOperation = one.adds ? "lighter" : "source-over";
    }
    if (node instanceof LivePaint) this.drawRects(node, one);
    else if (texture === Texture.WHITE) {
      this.dye(one.shade, alpha);
      this.fill(box);
    } else {
      this.fade(alpha);
      if (node instanceof TilingSprite) this.drawTiles(node, one);
      else this.drawPicture(node.texture, one);
    }
  }

  private fade(alpha: number): void {
    if (alpha === this.alpha) return;
    this.alpha = alpha;
    this.context.globalAlpha = alpha;
  }

  private dye(color: number, alpha: number): void {
    // Comes before the early return, since the same colour may come with another opacity.
    this.fade(alpha);
    if (color === this.color) return;
    this.color = color;
    let style = this.colors.get(color);
    if (!style) {
      style = cssColor(color);
      this.colors.set(color, style);
    }
    this.context.fillStyle = style;
  }

  private fill({ left, top, right, bottom }: Box): void {
    this.context.fillRect(left, top, right - left, bottom - top);
  }

  /** Every rectangle begins and ends on whole pixels, as the graphics processor draws it. */
  private drawRects(paint: LivePaint, place: Drawn): void {
    for (let i = 0; i < paint.shown; i++) {
      const { x, y, scale, tint, alpha } = paint.children[i]!;
      const box = boxAt(place, x, y, scale.x, scale.y);
      if (!this.shows(box)) continue;
      this.dye(tint, place.alpha * alpha);
      this.fill(box);
    }
  }

  /** Pieces that continue one another have the same pattern in the same place, which is told once. */
  private drawTiles({ texture, tilePosition }: TilingSprite, { x, y, sx, sy, box }: Drawn): void {
    const picture = pictureOf(texture);
    const tiles = patterns.get(picture) ?? {
      pattern: this.context.createPattern(picture, "repeat")!,
      at: new Latest(),
    };
    patterns.set(picture, tiles);
    // A pattern starts at the canvas corner, not at the box. With a picture 16 wide at scale 2,
    // pieces at x 70 and 102 both leave 6 after % 32, so they share one transform.
    const e = Math.round(x + tilePosition.x * sx) % (picture.width * sx);
    const f = Math.round(y + tilePosition.y * sy) % (picture.height * sy);
    if (tiles.at.differs(sx, sy, e, f)) tiles.pattern.setTransform({ a: sx, d: sy, e, f });
    // The fill is a pattern now; otherwise `dye` could take its last colour for still set and fill
    // with tiles.
    this.color = -1;
    this.context.fillStyle = tiles.pattern;
    this.fill(box);
  }

  private drawPicture(texture: Texture, { sx, sy, box }: Drawn): void {
    const { context } = this;
    const { x, y, width, height } = texture.frame;
    const { left, top, right, bottom } = box;
    // Mirrors about the box's own middle: with left 10 and right 26, x becomes 36 - x, so the
    // picture turns but covers the same box.
    const turned = sx < 0 || sy < 0;
    if (turned)
      context.setTransform(
        sx < 0 ? -1 : 1,
        0,
        0,
        sy < 0 ? -1 : 1,
        sx < 0 ? left + right : 0,
        sy < 0 ? top + bottom : 0,
      );
    context.drawImage(pictureOf(texture), x, y, width, height, left, top, right - left, bottom - top);
    if (turned) context.resetTransform();
  }
}
