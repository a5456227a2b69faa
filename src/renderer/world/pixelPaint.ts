import type { Area, Paint } from "./paint";

const OPAQUE = 0xff000000;

/** A color as a picture's data hold it, without its alpha: red comes first there. */
const turned = (color: number) => ((color & 0xff) << 16) | (color & 0xff00) | ((color >> 16) & 0xff);

/** One pixel (`over`, at that alpha) on another, as a canvas mixes them. */
function mix(under: number, over: number, alpha: number): number {
  const left = ((under >>> 24) / 255) * (1 - alpha);
  const sum = alpha + left;
  const part = (shift: number) =>
    Math.round((((over >>> shift) & 0xff) * alpha + ((under >>> shift) & 0xff) * left) / sum) << shift;
  return ((Math.round(sum * 255) << 24) | part(16) | part(8) | part(0)) >>> 0;
}

/** Fills whole pixels of a picture that shows an area; what lies outside is left out. */
export function pixelPaint(pixels: Uint32Array, area: Area): Paint {
  return {
    rect(x, y, w, h, color, alpha = 1) {
      const left = Math.max(0, x - area.x);
      const right = Math.min(area.w, x - area.x + w);
      const bottom = Math.min(area.h, y - area.y + h);
      if (left >= right || alpha <= 0) return;
      const over = turned(color) + OPAQUE;
      // Neighbours are mostly alike.
      let under = 0;
      let mixed = mix(under, over, alpha);
      for (let row = Math.max(0, y - area.y); row < bottom; row++) {
        const [from, to] = [row * area.w + left, row * area.w + right];
        if (alpha >= 1) pixels.fill(over, from, to);
        else
          for (let i = from; i < to; i++) {
            if (pixels[i] !== under) {
              under = pixels[i]!;
              mixed = mix(under, over, alpha);
            }
            pixels[i] = mixed;
          }
      }
    },
  };
}
