import { Texture, TilingSprite } from "pixi.js";
import { cssColor } from "../pixel/canvas";
import { type Box, boxAt, type Drawn, meet } from "./sceneChanges";
import { LivePaint } from "./surface";

const patterns = new WeakMap<object, CanvasPattern>();
const colors = new Map<number, string>();

/** Asked for each rectangle: the few colours there are stay written. */
function colorOf(tint: number): string {
  let color = colors.get(tint);
  if (!color) {
    color = cssColor(tint);
    colors.set(tint, color);
  }
  return color;
}

const pictureOf = (texture: Texture) => texture.source.resource as HTMLCanvasElement;

function fill(context: CanvasRenderingContext2D, { left, top, right, bottom }: Box): void {
  context.fillRect(left, top, right - left, bottom - top);
}

/** Every rectangle begins and ends on whole pixels, as the graphics processor draws it. */
function drawRects(context: CanvasRenderingContext2D, paint: LivePaint, place: Drawn, area: Box): void {
  for (let i = 0; i < paint.shown; i++) {
    const { x, y, scale, tint, alpha } = paint.children[i]!;
    const box = boxAt(place, x, y, scale.x, scale.y);
    if (!meet(box, area)) continue;
    context.globalAlpha = place.alpha * alpha;
    context.fillStyle = colorOf(tint);
    fill(context, box);
  }
}

function drawTiles(context: CanvasRenderingContext2D, { texture, tilePosition }: TilingSprite, place: Drawn) {
  const picture = pictureOf(texture);
  const pattern = patterns.get(picture) ?? context.createPattern(picture, "repeat")!;
  patterns.set(picture, pattern);
  const { x, y, sx, sy, box } = place;
  pattern.setTransform({
    a: sx,
    d: sy,
    e: Math.round(x + tilePosition.x * sx),
    f: Math.round(y + tilePosition.y * sy),
  });
  context.fillStyle = pattern;
  fill(context, box);
}

function drawPicture(context: CanvasRenderingContext2D, texture: Texture, { sx, sy, box }: Drawn): void {
  const { x, y, width, height } = texture.frame;
  const [w, h] = [box.right - box.left, box.bottom - box.top];
  const [fx, fy] = [sx < 0 ? -1 : 1, sy < 0 ? -1 : 1];
  if (fx < 0 || fy < 0)
    context.setTransform(fx, 0, 0, fy, fx < 0 ? box.left + box.right : 0, fy < 0 ? box.top + box.bottom : 0);
  context.drawImage(pictureOf(texture), x, y, width, height, box.left, box.top, w, h);
  if (fx < 0 || fy < 0) context.resetTransform();
}

/** Paints one area of a scene, and nothing beside it. */
export function paintArea(context: CanvasRenderingContext2D, area: Box, drawn: readonly Drawn[], ground: string): void {
  context.save();
  context.beginPath();
  context.rect(area.left, area.top, area.right - area.left, area.bottom - area.top);
  context.clip();
  context.imageSmoothingEnabled = false;
  context.fillStyle = ground;
  fill(context, area);
  for (const one of drawn) {
    const { node, box, alpha } = one;
    if (!meet(box, area)) continue;
    context.globalAlpha = alpha;
    context.globalCompositeOperation = node.blendMode === "add" ? "lighter" : "source-over";
    if (node instanceof LivePaint) drawRects(context, node, one, area);
    else if (node instanceof TilingSprite) drawTiles(context, node, one);
    else if (node.texture === Texture.WHITE) {
      context.fillStyle = colorOf(node.tint);
      fill(context, box);
    } else drawPicture(context, node.texture, one);
  }
  context.restore();
}
