import { type Container, Sprite, Texture, TilingSprite } from "pixi.js";
import { LivePaint } from "./surface";

/** Finer steps than these aren't seen. */
const ALPHAS = 64;
/** Two areas are drawn as one when that takes at most so many pixels more. */
const SPARE = 1600;

/** Whole pixels of the canvas, the right and bottom ones not included. */
export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Where something stands on the canvas, and how large; it is mirrored where `sx` is below 0. */
interface Place {
  x: number;
  y: number;
  sx: number;
  sy: number;
}

/** How strongly it shows there, too. */
interface Spot extends Place {
  alpha: number;
}

const ORIGIN: Spot = { x: 0, y: 0, sx: 1, sy: 1, alpha: 1 };

/** One picture of a scene. */
export interface Drawn extends Spot {
  node: Sprite | TilingSprite | LivePaint;
  /** What it shows there. */
  texture: Texture | null;
  shade: number;
  /** Its colours are added to what lies under it. */
  adds: boolean;
  box: Box;
  /** When it was last there, and how many then stood behind it. */
  seen: number;
  rank: number;
}

/** The first pixel whose middle lies past an edge. */
const pixel = (edge: number): number => Math.ceil(edge - 0.5);

export function boxAt({ x, y, sx, sy }: Place, left: number, top: number, w: number, h: number): Box {
  const x0 = x + left * sx;
  const x1 = x + (left + w) * sx;
  const y0 = y + top * sy;
  const y1 = y + (top + h) * sy;
  return {
    left: pixel(Math.min(x0, x1)),
    top: pixel(Math.min(y0, y1)),
    right: pixel(Math.max(x0, x1)),
    bottom: pixel(Math.max(y0, y1)),
  };
}

function boxOf(node: Drawn["node"], place: Place): Box {
  if (node instanceof LivePaint) {
    const { left, top, right, bottom } = node.reach;
    return boxAt(place, left, top, right - left, bottom - top);
  }
  if (node instanceof TilingSprite) return boxAt(place, 0, 0, node.width, node.height);
  const { anchor, texture } = node;
  return boxAt(place, -anchor.x * texture.width, -anchor.y * texture.height, texture.width, texture.height);
}

const isEmpty = ({ left, top, right, bottom }: Box): boolean => right <= left || bottom <= top;

const common = (a: Box, b: Box): Box => ({
  left: Math.max(a.left, b.left),
  top: Math.max(a.top, b.top),
  right: Math.min(a.right, b.right),
  bottom: Math.min(a.bottom, b.bottom),
});

export const meet = (a: Box, b: Box): boolean =>
  a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;

/** What a scene shows, back to front, and where on the canvas it looks other than when it was last asked about. */
export class SceneWatch {
  drawn: Drawn[] = [];
  /** The list of the frame before, written again: hundreds of entries are no work for the collector. */
  private former: Drawn[] = [];
  private count = 0;
  private readonly known = new Map<number, Drawn>();
  private touched: Box[] = [];
  private turn = 0;
  /** One for each depth, written again for every node: made anew they would be most of what a frame leaves behind. */
  private readonly spots: Spot[] = [];
  /** The highest of the former ranks so far. */
  private highest = -1;

  changes(root: Container, w: number, h: number): Box[] {
    const before = this.drawn;
    this.drawn = this.former;
    this.former = before;
    this.count = 0;
    this.touched = [];
    this.highest = -1;
    this.turn++;
    this.visit(root, ORIGIN, 0);
    this.drawn.length = this.count;
    for (const one of before)
      if (one.seen !== this.turn) {
        this.touched.push(one.box);
        this.known.delete(one.node.uid);
      }
    const view = { left: 0, top: 0, right: w, bottom: h };
    return joined(this.touched.map((box) => common(box, view)));
  }

  private visit(node: Container, above: Spot, depth: number): void {
    const alpha = above.alpha * node.alpha;
    if (!node.visible || alpha <= 0) return;
    const { position, scale } = node;
    this.spots[depth] ??= { ...ORIGIN };
    const spot = this.spots[depth]!;
    spot.x = above.x + position.x * above.sx;
    spot.y = above.y + position.y * above.sy;
    spot.sx = above.sx * scale.x;
    spot.sy = above.sy * scale.y;
    spot.alpha = alpha;
    if (node instanceof LivePaint) {
      if (node.shown) this.show(node, spot, null, node.sum);
      return;
    }
    if (node instanceof Sprite) {
      if (node.texture !== Texture.EMPTY) this.show(node, spot, node.texture, node.tint);
    } else if (node instanceof TilingSprite) this.show(node, spot, node.texture, 0);
    if (node.sortableChildren) node.sortChildren();
    for (const child of node.children) this.visit(child, spot, depth + 1);
  }

  /** Asked of hundreds in each frame: who stayed the same costs no more than the comparison. */
  private show(node: Drawn["node"], spot: Spot, texture: Texture | null, shade: number): void {
    const rank = this.count++;
    let one = this.known.get(node.uid);
    if (!one) {
      const adds = node.blendMode === "add";
      one = { node, ...spot, texture, shade, adds, box: boxOf(node, spot), seen: 0, rank };
      this.known.set(node.uid, one);
      this.touched.push(one.box);
    } else if (
      one.x !== spot.x ||
      one.y !== spot.y ||
      one.sx !== spot.sx ||
      one.sy !== spot.sy ||
      one.texture !== texture ||
      one.shade !== shade ||
      Math.round(one.alpha * ALPHAS) !== Math.round(spot.alpha * ALPHAS)
    ) {
      const box = boxOf(node, spot);
      this.touched.push(one.box, box);
      Object.assign(one, spot, { texture, shade, box });
    } else if (one.rank < this.highest) {
      // Of two that changed places, one now comes after somebody who stood before it.
      this.touched.push(one.box);
    } else this.highest = one.rank;
    one.seen = this.turn;
    one.rank = rank;
    this.drawn[rank] = one;
  }
}

const sizeOf = ({ left, top, right, bottom }: Box) => (right - left) * (bottom - top);

/** How large the box around both is. */
const sizeAround = (a: Box, b: Box) =>
  (Math.max(a.right, b.right) - Math.min(a.left, b.left)) * (Math.max(a.bottom, b.bottom) - Math.min(a.top, b.top));

/** The same areas in few boxes that don't meet. */
function joined(boxes: readonly Box[]): Box[] {
  const areas: Box[] = [];
  for (const box of boxes) {
    if (isEmpty(box)) continue;
    let area = box;
    for (let i = 0; i < areas.length; i++) {
      const other = areas[i]!;
      if (!meet(area, other) && sizeAround(area, other) > sizeOf(area) + sizeOf(other) + SPARE) continue;
      area = {
        left: Math.min(area.left, other.left),
        top: Math.min(area.top, other.top),
        right: Math.max(area.right, other.right),
        bottom: Math.max(area.bottom, other.bottom),
      };
      areas.splice(i, 1);
      // The larger area may reach one that the smaller didn't.
      i = -1;
    }
    areas.push(area);
  }
  return areas;
}
