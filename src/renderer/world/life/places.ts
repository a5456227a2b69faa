import { type Decor, type Facing, OFFICE, type Piece, type Tile } from "../layout";
import { reachable } from "./reach";

/** A tile to stand on, and where one looks from there. */
export interface Stand extends Tile {
  facing: Facing;
}

const { map, door, furniture, decor } = OFFICE;

const stand = (x: number, y: number, facing: Facing): Stand => ({ x, y, facing });
const open = (places: readonly Stand[]): Stand[] => places.filter((place) => reachable(map, place));

/** The places around a piece of furniture from which one can use it, the wanted view first. */
export function standsBy({ x, y, w, h }: Pick<Piece, "x" | "y" | "w" | "h">, prefer: Facing = "up"): Stand[] {
  const around = open([
    stand(x, y + h, "up"),
    stand(x - 1, y, "right"),
    stand(x + w, y, "left"),
    stand(x, y - 1, "down"),
  ]);
  return around.sort((a, b) => Number(b.facing === prefer) - Number(a.facing === prefer));
}

const pieces = (kind: string): Piece[] => furniture.filter((piece) => piece.kind === kind);
const hung = (kind: string): Decor[] => decor.filter((piece) => piece.kind === kind);

/** Seen from the side one can tell what somebody does there. */
const sideways = (piece: Piece): Stand[] => {
  const stands = standsBy(piece);
  const sides = stands.filter(({ facing }) => facing === "left" || facing === "right");
  return (sides.length ? sides : stands).slice(0, 1);
};

function by(kind: string, prefer?: Facing): Stand {
  const [piece] = pieces(kind);
  return (piece && standsBy(piece, prefer)[0]) ?? stand(door.x, door.y, "up");
}

function buildPlaces() {
  const counter = by("counter");
  const atCounter = (dx: number): Stand => {
    const [piece] = pieces("counter");
    return (piece && open([stand(piece.x + dx, piece.y - 1, "down")])[0]) ?? counter;
  };
  return {
    door: stand(door.x, door.y, "up"),
    cooler: by("cooler"),
    bin: by("bin"),
    counter,
    printer: by("printer"),
    coffee: atCounter(3),
    /** Where the counter is bare: who stands at the machine itself is hidden behind it. */
    worktop: atCounter(2),
    sink: atCounter(1),
    bistro: by("bistro"),
    fridge: by("fridge", "right"),
    outside: open([stand(door.x, door.y - 1, "down"), stand(door.x + 1, door.y - 1, "down")]),
    corner: standsBy({ x: 21, y: 12, w: 1, h: 1 })[0] ?? stand(door.x, door.y, "up"),
    plants: pieces("plant").flatMap(sideways),
    /** Not behind a desk, where one would see but a head. */
    shelves: open(
      OFFICE.shelf.filter(({ x, y }) => map.walkable({ x, y: y + 1 })).map(({ x, y }) => stand(x, y, "up")),
    ),
    paintings: open(hung("frame").map(({ x }) => stand(x, 2, "up"))),
    tables: ["meeting", "bistro", "coffee-table"].flatMap((kind) => pieces(kind).flatMap(sideways)),
    kanban: open(OFFICE.whiteboard.map(({ x, y }) => stand(x, y, "up"))),
    phone: open([stand(20, 6, "right"), stand(27, 9, "left"), stand(4, 6, "right")]),
    /** Where no chair hides the broom. */
    sweep: open(
      [
        [5, 5],
        [12, 5],
        [3, 10],
        [12, 9],
        [12, 13],
        [21, 6],
        [27, 6],
        [22, 9],
      ].map(([x, y]) => stand(x!, y!, "down")),
    ),
  };
}

/** Where staff and resting agents find what they want; only what can be reached. */
export const PLACES = buildPlaces();
