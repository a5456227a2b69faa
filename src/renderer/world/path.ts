import { sameTile, type Tile, type TileMap } from "./layout";

// The order settles which of several shortest routes is taken.
const DIRS = [
  [0, 1],
  [1, 0],
  [0, -1],
  [-1, 0],
] as const;

/** The tiles from `from` (left out) to `to`, or null. A route may start and end on a seat, but never crosses one. */
export function findPath(map: TileMap, from: Tile, to: Tile): Tile[] | null {
  if (!map.walkable(to) && map.at(to.x, to.y) !== "S") return null;
  const id = ({ x, y }: Tile) => y * map.w + x;
  const cameFrom = new Map<number, Tile | null>([[id(from), null]]);
  const queue: Tile[] = [from];
  for (let next = 0; next < queue.length; next++) {
    const tile = queue[next]!;
    if (sameTile(tile, to)) {
      const route: Tile[] = [];
      for (let step: Tile = tile; cameFrom.get(id(step)); step = cameFrom.get(id(step))!) route.unshift(step);
      return route;
    }
    for (const [dx, dy] of DIRS) {
      const neighbour = { x: tile.x + dx, y: tile.y + dy };
      if (cameFrom.has(id(neighbour)) || !(map.walkable(neighbour) || sameTile(neighbour, to))) continue;
      cameFrom.set(id(neighbour), tile);
      queue.push(neighbour);
    }
  }
  return null;
}
