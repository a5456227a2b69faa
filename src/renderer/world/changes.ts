import { type Container, Sprite, TilingSprite } from "pixi.js";
import { LivePaint } from "./surface";

/** Finer steps than these aren't seen. */
const ALPHAS = 64;
const SIZES = 64;

/** One number for all that is seen of a scene. */
function sumOf(root: Container): number {
  let sum = 0;
  const add = (value: number) => {
    sum = (Math.imul(sum, 31) + Math.round(value)) | 0;
  };
  const visit = (node: Container) => {
    const seen = node.visible && node.alpha > 0;
    add(seen ? 1 : 0);
    if (!seen) return;
    add(node.x);
    add(node.y);
    add(node.scale.x * SIZES);
    add(node.scale.y * SIZES);
    add(node.rotation * SIZES);
    add(node.alpha * ALPHAS);
    add(node.tint);
    add(node.zIndex);
    if (node instanceof Sprite || node instanceof TilingSprite) add(node.texture.uid);
    if (node instanceof LivePaint) {
      add(node.sum);
      return;
    }
    add(node.children.length);
    for (const child of node.children) visit(child);
  };
  visit(root);
  return sum;
}

/** Tells whether a scene looks other than when it was last asked about, which costs a fraction of drawing it. */
export function sceneWatch(): (root: Container) => boolean {
  let before: number | undefined;
  return (root) => {
    const now = sumOf(root);
    const changed = now !== before;
    before = now;
    return changed;
  };
}
