// The office's one floor plan: 30 by 17 tiles of 16 art pixels, made once and never changed.

export const TILE = 16;

export interface Tile {
  x: number;
  y: number;
}

export type Facing = "up" | "down" | "left" | "right";

/** Where one figure stands or sits; `ox` shifts it sideways within its tile. */
export interface Spot extends Tile {
  facing: Facing;
  ox: number;
  seated: boolean;
}

export interface Piece extends Tile {
  kind: string;
  w: number;
  h: number;
}

export interface Decor extends Tile {
  kind: string;
  w: number;
  variant?: number;
}

export type TileMap = ReturnType<typeof parseMap>;

const WIDTH = 30;
const HEIGHT = 17;
const FLOORS = new Set([".", "w", "b", "k", "E"]);
const DESK_ROWS = [3, 7];
const DESK_XS = [2, 6, 10, 14];
const TABLE = { x: 5, y: 11 };
const INTERN_XS = [5, 7, 9];
const BEANBAG_XS = [20, 22, 24];
const SOFA_XS = [22, 23, 24, 25];

const seat = (x: number, y: number, facing: Facing, ox = 0): Spot => ({ x, y, facing, ox, seated: true });
const stand = (x: number, y: number, facing: Facing, ox = 0): Spot => ({ x, y, facing, ox, seated: false });
const piece = (kind: string, x: number, y: number, w = 1, h = 1): Piece => ({ kind, x, y, w, h });
const decor = (kind: string, x: number, w: number, variant?: number): Decor => ({ kind, x, y: 0, w, variant });

const FURNITURE: readonly Piece[] = [
  ...DESK_ROWS.flatMap((y) => DESK_XS.flatMap((x) => [piece("desk", x, y, 2), piece("chair-desk", x, y + 1, 2)])),
  piece("meeting", TABLE.x, TABLE.y, 6, 2),
  ...INTERN_XS.flatMap((x) => [piece("chair-top", x, TABLE.y - 1, 2), piece("chair-bottom", x, TABLE.y + 2, 2)]),
  piece("plant", 1, 2),
  piece("plant", 1, 14),
  piece("cooler", 17, 2),
  piece("printer", 16, 14, 2),
  piece("lectern", 13, 2),
  piece("bin", 2, 15),
  ...BEANBAG_XS.map((x) => piece("beanbag", x, 4)),
  piece("arcade", 27, 2),
  piece("arcade", 28, 2),
  piece("plant", 19, 2),
  piece("sofa-top", 22, 8, 4),
  piece("coffee-table", 23, 10, 2),
  piece("sofa-bottom", 22, 11, 4),
  piece("plant", 19, 8),
  piece("plant", 28, 8),
  piece("carrom", 25, 5, 2, 2),
  piece("counter", 22, 15, 6),
  piece("fridge", 28, 14, 1, 2),
  piece("bistro", 20, 14),
];

const DECOR: readonly Decor[] = [
  decor("vine", 1, 1),
  decor("shelf", 2, 3, 1),
  decor("window", 5, 1),
  decor("clock", 6, 1),
  decor("window", 7, 1),
  decor("kanban", 8, 5),
  decor("rack", 13, 1),
  decor("shelf", 14, 3, 2),
  decor("vine", 17, 1),
  decor("frame", 19, 1, 0),
  decor("tv", 20, 5),
  decor("frame", 25, 2, 1),
  decor("frame", 27, 1, 2),
];

/** The map as text, one character a tile. */
export function buildRows(furniture: readonly Piece[], seats: readonly Tile[]): string[] {
  const tiles = Array.from({ length: HEIGHT }, () => Array<string>(WIDTH).fill("#"));
  const fill = (char: string, x: number, y: number, w: number, h: number) => {
    for (let row = y; row < y + h; row++) for (let col = x; col < x + w; col++) tiles[row]![col] = char;
  };
  fill("F", 1, 0, 17, 2);
  fill("F", 19, 0, 10, 2);
  fill("w", 1, 2, 17, 14);
  fill("b", 19, 2, 10, 11);
  fill("k", 19, 13, 10, 3);
  fill("b", 18, 3, 1, 2);
  fill("b", 18, 10, 1, 2);
  fill("E", 8, 16, 2, 1);
  // One can walk around a chair's back.
  for (const { kind, x, y, w, h } of furniture) if (!kind.startsWith("chair")) fill("X", x, y, w, h);
  for (const { x, y } of seats) fill("S", x, y, 1, 1);
  return tiles.map((row) => row.join(""));
}

export function parseMap(rows: readonly string[]) {
  const at = (x: number, y: number) => rows[y]?.[x] ?? "#";
  return {
    w: rows[0]!.length,
    h: rows.length,
    at,
    walkable: ({ x, y }: Tile) => FLOORS.has(at(x, y)),
    spots: (char: string) => rows.flatMap((row, y) => [...row].flatMap((tile, x) => (tile === char ? [{ x, y }] : []))),
  };
}

function buildOffice() {
  const desks = DESK_ROWS.flatMap((y) => DESK_XS.map((x) => seat(x, y + 1, "up", 8)));
  const interns = INTERN_XS.flatMap((x) => [seat(x, TABLE.y - 1, "down", 8), seat(x, TABLE.y + 2, "up", 8)]);
  const sofas = [
    ...SOFA_XS.flatMap((x) => [seat(x, 8, "down"), seat(x, 11, "up")]),
    ...BEANBAG_XS.map((x) => seat(x, 4, "up")),
  ];
  const rows = buildRows(FURNITURE, [...desks, ...interns, ...sofas]);
  return {
    rows,
    map: parseMap(rows),
    furniture: FURNITURE,
    decor: DECOR,
    door: stand(8, 16, "up", 8),
    desks,
    interns,
    sofas,
    /** The librarian's, also while she is elsewhere. */
    lectern: stand(13, 3, "up"),
    whiteboard: [9, 11, 8, 12, 10].map((x) => stand(x, 2, "up")),
    shelf: [3, 15, 4, 14, 2, 16].map((x) => stand(x, 2, "up")),
    shelves: DECOR.filter(({ kind }) => kind === "shelf"),
    kanban: DECOR.find(({ kind }) => kind === "kanban")!,
    /** Where those stand for whom no seat is left. */
    overflow: {
      // Between the chair before them and a subagent's stool beside it.
      desk: [3, 5, 7, 9, 11, 13, 15].map((x) => stand(x, 5, "down", 4)),
      intern: [2, 3, 13, 15].map((x) => stand(x, 14, "down")),
      // Where no plant hides them, with room for their names: none lies on those who sit.
      lounge: [
        ...[20, 22].map((x) => stand(x, 6, "down")),
        ...[9, 12].map((y) => stand(20, y, "right")),
        ...[8, 11].map((y) => stand(27, y, "left")),
      ],
    },
  };
}

export const OFFICE = buildOffice();

/** The seats of an agent's subagents around its desk, relative to its chair. */
const RETINUE: readonly Spot[] = [
  seat(2, 1, "left"),
  seat(-1, 1, "right"),
  seat(2, -1, "left"),
  seat(-1, -1, "right"),
  seat(0, -2, "down", -3),
  seat(1, -2, "down", 3),
];

export const RETINUE_SIZE = RETINUE.length;

export function retinueSpot(desk: Tile, n: number): Spot | null {
  const offset = RETINUE[n];
  return offset ? { ...offset, x: desk.x + offset.x, y: desk.y + offset.y } : null;
}

/** The depth of a figure among the furniture: by rows, since each change has the renderer sort the whole office. */
export function depthAt(y: number): number {
  return Math.round(y / TILE) * TILE + TILE / 2;
}

export function sameTile(a: Tile, b: Tile): boolean {
  return a.x === b.x && a.y === b.y;
}

/** Names a tile in a map or a set. */
export function seatKey({ x, y }: Tile): string {
  return `${x},${y}`;
}
