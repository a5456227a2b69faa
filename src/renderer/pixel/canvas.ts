/*
 * Paints rows of letters into image data and puts that on a canvas. `colors` gives a letter its
 * colour as a number; a letter without one leaves its pixel clear.
 */
import type { Colors } from "./palette";
import type { PixelRows } from "./sprites";

/**
 * The padding keeps leading zeros: 0x00ff00 is `ff00` in hex and becomes `#00ff00`.
 */
export function cssColor(color: number): string {
  return `#${color.toString(16).padStart(6, "0")}`;
}

/** Pixel rows as a picture, one pixel each; without any it is a single clear one. */
export function pixelsIn(rows: PixelRows, colors: Colors): ImageData {
  // The first row sets the width for all, so the rows must be equally long. ImageData throws on a
  // size of zero, hence the 1.
  const width = rows[0]?.length || 1;
  const picture = new ImageData(width, rows.length || 1);
  const pixels = new DataView(picture.data.buffer);
  rows.forEach((row, y) => {
    for (let x = 0; x < row.length; x++) {
      const color = colors[row[x]!];
      // Adds full opacity as the last byte: 0xf2c230 becomes 0xf2c230ff. DataView writes the
      // highest byte first, which is the red, green, blue, alpha order of ImageData. Multiplying
      // avoids the negative numbers that `<< 8` can give.
      if (color !== undefined) pixels.setUint32((y * width + x) * 4, color * 256 + 255);
    }
  });
  return picture;
}

export function canvasOf(picture: ImageData): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.width = picture.width;
  canvas.height = picture.height;
  canvas.getContext("2d")!.putImageData(picture, 0, 0);
  return canvas;
}
