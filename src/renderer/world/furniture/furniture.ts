/*
 * Turns the layout's tile-based pieces into sprites on one layer and gives each a zIndex, so that
 * figures can pass in front of some and behind others. Wall decor goes into a single picture at
 * the back. Each screen gets an object of its own, handed back by the key of the seat it belongs
 * to, while drawShadows paints separately from the same list of pieces.
 */
import type { Container } from "pixi.js";
import { type Decor, type Piece, seatKey, TILE, type Tile } from "../layout";
import { type Paint, rng } from "../paint";
import { still } from "../surface";
import { standing } from "../textures";
import { Ambient } from "./ambient";
import { drawDecor } from "./decor";
import * as work from "./desks";
import * as rest from "./rest";
import { Screen } from "./screen";
import { P } from "./tones";

type Draw = (g: Paint, x: number, y: number, rand: () => number) => void;

/** How each piece is drawn, and its depth: "bottom" below its footprint, a number below its top. */
const PIECES: Record<string, { draw: Draw; depth: "bottom" | number }> = {
  desk: { draw: work.drawDesk, depth: "bottom" },
  "chair-desk": { draw: work.drawDeskChair, depth: 18 },
  "chair-top": { draw: work.drawTopChair, depth: 0 },
  "chair-bottom": { draw: work.drawBottomChair, depth: 18 },
  meeting: { draw: work.drawMeetingTable, depth: "bottom" },
  lectern: { draw: work.drawLectern, depth: "bottom" },
  cooler: { draw: work.drawCooler, depth: "bottom" },
  printer: { draw: work.drawPrinter, depth: "bottom" },
  bin: { draw: work.drawBin, depth: "bottom" },
  "sofa-top": { draw: rest.drawSofaTop, depth: 0 },
  "sofa-bottom": { draw: rest.drawSofaBottom, depth: 19 },
  "coffee-table": { draw: rest.drawCoffeeTable, depth: "bottom" },
  beanbag: { draw: rest.drawBeanbag, depth: 19 },
  carrom: { draw: rest.drawCarrom, depth: "bottom" },
  arcade: { draw: rest.drawArcade, depth: "bottom" },
  counter: { draw: rest.drawCounter, depth: 20 },
  fridge: { draw: rest.drawFridge, depth: "bottom" },
  bistro: { draw: rest.drawBistro, depth: "bottom" },
  plant: { draw: (g, x, y, rand) => rest.plantSprite(g, x + 8, y + 15, rand), depth: "bottom" },
};

/**
 * Room that a sprite's area leaves around the footprint, and above it in RISE: sofa arms start 3
 * pixels left of theirs, and an arcade cabinet 14 above.
 */
const MARGIN = 6;
const RISE = 28;
const DECOR_DEPTH = 15;

/** Each by the seat in front of it. */
function screensOf({ kind, x, y, h }: Piece): [string, Screen][] {
  // The desk's own zIndex, so adding 1 or 2 puts a screen just in front of what it stands on.
  const bottom = (y + h) * TILE;
  if (kind === "desk")
    return [[seatKey({ x, y: y + 1 }), new Screen({ x: x * TILE + 11, y: y * TILE - 5, w: 10, h: 7 }, bottom + 1)]];
  if (kind !== "meeting") return [];
  // The keys must match the seats below the table: at 5,11 and two tiles high, index 0 gives
  // "5,13" and index 1 "7,13".
  return work.LAPTOP_XS.map((dx, i) => [
    seatKey({ x: x + 2 * i, y: y + h }),
    new Screen({ x: x * TILE + dx + 3, y: y * TILE + 11, w: 10, h: 4 }, bottom + 2),
  ]);
}

/** Draws what stands and hangs in the office; answers what stays alive. */
export function drawFurniture(
  furniture: readonly Piece[],
  decor: readonly Decor[],
  layer: Container,
  coffee: Tile,
): { screens: Map<string, Screen>; ambient: Ambient } {
  const hung = still({ x: 0, y: 0, w: 30 * TILE, h: 2 * TILE }, (g) => {
    // One generator serves the whole list, so reordering the decor can change how later items
    // look.
    const rand = rng(42);
    for (const each of decor) drawDecor(g, each, rand);
  });
  hung.zIndex = DECOR_DEPTH;
  layer.addChild(hung);
  const screens = new Map<string, Screen>();
  for (const piece of furniture) {
    const { x, y, w, h, kind } = piece;
    const { draw, depth } = PIECES[kind]!;
    const area = {
      x: x * TILE - MARGIN,
      y: y * TILE - RISE,
      w: w * TILE + 2 * MARGIN,
      h: h * TILE + RISE + MARGIN,
    };
    // The seed comes from the tile, so a piece looks the same in every run: a plant at 1,2 gets
    // 63.
    const sprite = standing(`furniture/${kind}/${x},${y}`, area, (g) => draw(g, x * TILE, y * TILE, rng(x + 31 * y)));
    // A desk in row 3 gets 64 and its chair in row 4 gets 82; depthAt(64) is 72, so a sitter there
    // comes between them.
    sprite.zIndex = depth === "bottom" ? (y + h) * TILE : y * TILE + depth;
    layer.addChild(sprite);
    for (const [seat, screen] of screensOf(piece)) {
      screens.set(seat, screen);
      layer.addChild(screen.view);
    }
  }
  // One pixel inside the dark panel that drawArcade paints at x + 2, y - 8.
  const arcades = furniture
    .filter(({ kind }) => kind === "arcade")
    .map(({ x, y }) => ({ x: x * TILE + 3, y: y * TILE - 7 }));
  const ambient = new Ambient(arcades, coffee);
  layer.addChild(ambient.meters, ambient.tv, ambient.steam, ambient.clock);
  return { screens, ambient };
}

/** What lies under everyone's feet: shadows, and the seats of the desk chairs, on which people sit. */
export function drawShadows(g: Paint, furniture: readonly Piece[]): void {
  for (const { kind, x, y, w, h } of furniture) {
    if (kind === "chair-desk" || kind === "chair-bottom") work.drawChairSeat(g, x * TILE, y * TILE, kind);
    if (!kind.startsWith("chair")) g.rect(x * TILE + 1, (y + h) * TILE - 1, w * TILE - 2, 3, P.ink, 0.22);
  }
}
