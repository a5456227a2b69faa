import type { Colors } from "./palette";
import type { PixelRows } from "./sprites";

export function cssColor(color: number): string {
  return `#${color.toString(16).padStart(6, "0")}`;
}

/** Paints pixel rows onto a canvas of their size, one canvas pixel each. */
export function paintRows(rows: PixelRows, fill: (char: string) => string | undefined): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.width = rows[0]?.length ?? 0;
  canvas.height = rows.length;
  const context = canvas.getContext("2d")!;
  rows.forEach((row, y) => {
    for (let x = 0; x < row.length; x++) {
      const color = fill(row[x]!);
      if (color === undefined) continue;
      context.fillStyle = color;
      context.fillRect(x, y, 1, 1);
    }
  });
  return canvas;
}

/** The office paints a figure anew for each of its looks: as rectangles that would hold up a frame. */
export function paintColors(rows: PixelRows, colors: Colors): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  const [w, h] = [rows[0]?.length ?? 0, rows.length];
  Object.assign(canvas, { width: w, height: h });
  if (!w || !h) return canvas;
  const pixels = new DataView(new ArrayBuffer(4 * w * h));
  rows.forEach((row, y) => {
    for (let x = 0; x < w; x++) {
      const color = colors[row[x]!];
      if (color !== undefined) pixels.setUint32(4 * (y * w + x), color * 256 + 255);
    }
  });
  const context = canvas.getContext("2d")!;
  const image = context.createImageData(w, h);
  image.data.set(new Uint8Array(pixels.buffer));
  context.putImageData(image, 0, 0);
  return canvas;
}
