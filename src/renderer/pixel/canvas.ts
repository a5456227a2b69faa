import type { Colors } from "./palette";
import type { PixelRows } from "./sprites";

export function cssColor(color: number): string {
  return `#${color.toString(16).padStart(6, "0")}`;
}

/** Paints pixel rows onto a canvas of their size, one canvas pixel each; all at once, as figures get new looks all day. */
export function paintColors(rows: PixelRows, colors: Colors): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  const [width, height] = [rows[0]?.length ?? 0, rows.length];
  Object.assign(canvas, { width, height });
  if (!width) return canvas;
  const context = canvas.getContext("2d")!;
  const picture = context.createImageData(width, height);
  const pixels = new DataView(new ArrayBuffer(width * height * 4));
  rows.forEach((row, y) => {
    for (let x = 0; x < width; x++) {
      const color = colors[row[x]!];
      if (color !== undefined) pixels.setUint32((y * width + x) * 4, color * 256 + 255);
    }
  });
  picture.data.set(new Uint8Array(pixels.buffer));
  context.putImageData(picture, 0, 0);
  return canvas;
}
