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

export function paintColors(rows: PixelRows, colors: Colors): HTMLCanvasElement {
  return paintRows(rows, (char) => (colors[char] === undefined ? undefined : cssColor(colors[char])));
}
