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
    // Neighbours of one colour in one go: the office paints a figure anew for each of its looks.
    for (let x = 0, end = 0; x < row.length; x = end) {
      while (row[end] === row[x]) end++;
      const color = fill(row[x]!);
      if (color === undefined) continue;
      context.fillStyle = color;
      context.fillRect(x, y, end - x, 1);
    }
  });
  return canvas;
}

export function paintColors(rows: PixelRows, colors: Colors): HTMLCanvasElement {
  return paintRows(rows, (char) => (colors[char] === undefined ? undefined : cssColor(colors[char])));
}
