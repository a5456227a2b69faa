import type { Texture } from "pixi.js";
import { INK, shade } from "../../pixel/palette";
import type { Paint } from "../paint";
import { paintedCanvas } from "../surface";
import { cached } from "../textures";

/** Red, blue, yellow, green, white, purple, orange, dark grey. */
export const CAR_COLORS = [0xd8404a, 0x3f78d8, 0xf0c03c, 0x46a060, 0xeceef4, 0x8a58c8, 0xec8838, 0x50566a];

const SIZE = 32;
const STEPS = 24;

/** A car seen from above, its nose to the east, on a canvas of 32 by 32. */
function drawCar(g: Paint, color: number): void {
  const dark = shade(color, 0.78);
  for (const [x, y] of [
    [7, 9],
    [20, 9],
    [7, 21],
    [20, 21],
  ] as const)
    g.rect(x, y, 5, 2, INK);
  g.rect(4, 10, 24, 12, INK);
  g.rect(3, 11, 26, 10, INK);
  g.rect(4, 11, 24, 10, color);
  g.rect(5, 11, 22, 1, 0xffffff, 0.35);
  g.rect(5, 20, 22, 1, dark);
  g.rect(10, 12, 12, 8, dark);
  g.rect(11, 12, 10, 1, color);
  g.rect(11, 13, 10, 1, 0xffffff, 0.2);
  g.rect(22, 13, 2, 6, 0xa8dcf4);
  g.rect(22, 13, 2, 2, 0xe8f8ff);
  g.rect(8, 13, 2, 6, 0x3a5068);
  g.rect(27, 11, 1, 3, 0xfff0b0);
  g.rect(27, 18, 1, 3, 0xfff0b0);
  g.rect(4, 11, 1, 3, 0xf04848);
  g.rect(4, 18, 1, 3, 0xf04848);
}

/** The car turned by so many steps of 15 degrees, unsmoothed, so that it stays chunky at any angle. */
export function carTexture(color: number, step: number): Texture {
  return cached(`car/${color}/${step}`, () => {
    const car = paintedCanvas({ x: 0, y: 0, w: SIZE, h: SIZE }, (g) => drawCar(g, color));
    if (!step) return car;
    const turned = document.createElement("canvas");
    turned.width = SIZE;
    turned.height = SIZE;
    const context = turned.getContext("2d")!;
    context.imageSmoothingEnabled = false;
    context.translate(SIZE / 2, SIZE / 2);
    context.rotate((step * 2 * Math.PI) / STEPS);
    context.drawImage(car, -SIZE / 2, -SIZE / 2);
    return turned;
  });
}

/** A heading to the nearest of the 24 pictures. */
export function turnStep(heading: number): number {
  const step = Math.round((heading / (2 * Math.PI)) * STEPS) % STEPS;
  return step < 0 ? step + STEPS : step + 0;
}

export function headlights(g: Paint): void {
  for (let k = 3; k > 0; k--) g.rect(0, 2 + k, 8 * k, 8 - 2 * k, 0xffe9a0, 0.07);
}
