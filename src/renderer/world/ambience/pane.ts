/*
 * Paints a back wall window for a given phase, weather, bird and rain frame, and caches each
 * combination. The layers go from back to front: sky, sun or stars, clouds, rain, then the bars
 * and the sill, with the bird last.
 */
import type { Texture } from "pixi.js";
import { canvasOf, pixelsIn } from "../../pixel/canvas";
import { INK } from "../../pixel/palette";
import type { Paint } from "../paint";
import { paintedCanvas } from "../surface";
import { cached } from "../textures";
import { BIRD_COLORS, LEDGE_BIRD } from "./birdArt";
import type { Phase } from "./light";
import type { Weather } from "./weather";

/** With its sill, which stands out by a pixel on either side. */
const PANE = { w: 14, h: 20 };

const SKY: Record<Phase, [number, number]> = {
  dawn: [0x5a4a7a, 0xd89a78],
  day: [0x6aaee0, 0xbfe4f6],
  dusk: [0x4a3a7a, 0xe0805a],
  night: [0x10122a, 0x2a2a5a],
};
/**
 * Upper and lower sky in rain; mere clouds keep the colours of `SKY`.
 */
const OVERCAST: Record<Phase, [number, number]> = {
  dawn: [0x4c4a64, 0x8a7a80],
  day: [0x7a94ac, 0xa4b8c6],
  dusk: [0x423c5c, 0x8a6468],
  night: [0x10122a, 0x22244a],
};
const STARS = [
  [2, 3],
  [8, 5],
  [6, 2],
  [9, 11],
] as const;

/**
 * Clouds hide moon and stars altogether, but leave the sun in place for `clouds` to paint over in
 * part. Rain hides them all.
 */
function lights(g: Paint, phase: Phase, weather: Weather): void {
  if (phase === "night") {
    if (weather !== "clear") return;
    for (const [x, y] of STARS) g.rect(x, y, 1, 1, 0xf4f4ff);
    g.rect(8, 3, 2, 2, 0xf8f0c8);
  } else if (weather === "rain") return;
  else if (phase === "day") g.rect(7, 3, 3, 3, 0xffe27a);
  else g.rect(phase === "dusk" ? 4 : 3, 11, 4, 3, 0xffc860);
}

/**
 * Each cloud is a body two rows high under a top row that is a pixel shorter at both ends.
 */
function clouds(g: Paint, phase: Phase, weather: Weather): void {
  const color = phase === "night" ? 0x3a3a5a : weather === "rain" ? 0x8a90a4 : 0xffffff;
  for (const [x, y, w] of [
    [2, 4, 6],
    [5, 9, 5],
  ] as const) {
    g.rect(x + 1, y - 1, w - 2, 1, color);
    g.rect(x, y, w, 2, color);
  }
}

function drawPane(g: Paint, phase: Phase, weather: Weather, frame: number): void {
  const [upper, lower] = (weather === "rain" ? OVERCAST : SKY)[phase];
  g.rect(0, 0, 12, PANE.h, INK);
  g.rect(1, 1, 10, 8, upper);
  g.rect(1, 9, 10, 7, lower);
  lights(g, phase, weather);
  if (weather !== "clear") clouds(g, phase, weather);
  // The remainders keep the drops on the lower glass, in columns 2 to 9 and rows 9 to 15. Drop 2
  // in frame 3 lands at column 7, row 9.
  if (weather === "rain")
    for (let i = 0; i < 5; i++) g.rect(2 + ((5 * i + frame) % 8), 9 + ((3 * i + 2 * frame) % 6), 1, 2, 0xdcecfc);
  // The bars come after the sky and the rain so that they cross in front of them.
  g.rect(5, 1, 1, 15, INK);
  g.rect(1, 8, 10, 1, INK);
  g.rect(-1, 17, PANE.w, 3, INK);
  g.rect(0, 17, 12, 2, 0xc89460);
  g.rect(0, 17, 12, 1, 0xe8bc80);
}

/** A window of the back wall: the sky of the hour, and now and then a bird on the ledge. */
export function paneTexture(phase: Phase, weather: Weather, bird: boolean, frame: number): Texture {
  // The key names everything the picture depends on. Callers should hold `frame` at 0 in dry
  // weather, or equal pictures are cached under several keys.
  return cached(`pane/${phase}/${weather}/${bird}/${frame}`, () => {
    const canvas = paintedCanvas({ x: -1, y: 0, ...PANE }, (g) => drawPane(g, phase, weather, frame));
    if (bird) canvas.getContext("2d")!.drawImage(canvasOf(pixelsIn(LEDGE_BIRD, BIRD_COLORS)), 4, 10);
    return canvas;
  });
}
