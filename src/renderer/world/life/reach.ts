import { OFFICE, seatKey, type Tile, type TileMap } from "../layout";

const known = new WeakMap<TileMap, { tiles: Tile[]; keys: Set<string> }>();

/** The floor that one can walk to from the door. */
function floorOf(map: TileMap) {
  const before = known.get(map);
  if (before) return before;
  const tiles: Tile[] = [{ x: OFFICE.door.x, y: OFFICE.door.y }];
  const keys = new Set([seatKey(tiles[0]!)]);
  for (const { x, y } of tiles)
    for (const [dx, dy] of [
      [0, 1],
      [1, 0],
      [0, -1],
      [-1, 0],
    ] as const) {
      const next = { x: x + dx, y: y + dy };
      if (!map.walkable(next) || keys.has(seatKey(next))) continue;
      keys.add(seatKey(next));
      tiles.push(next);
    }
  const floor = { tiles, keys };
  known.set(map, floor);
  return floor;
}

/** Whether one can stand there and get there: some floor is shut in by furniture. */
export function reachable(map: TileMap, tile: Tile): boolean {
  return floorOf(map).keys.has(seatKey(tile));
}

/** All floor that can be reached, the nearest to a tile first. */
export function tilesAround(map: TileMap, { x, y }: Tile): Tile[] {
  const distance = (tile: Tile) => Math.hypot(tile.x - x, tile.y - y);
  return [...floorOf(map).tiles].sort((a, b) => distance(a) - distance(b));
}
