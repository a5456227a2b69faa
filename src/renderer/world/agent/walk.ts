import { type Spot, sameTile, TILE, type Tile, type TileMap } from "../layout";
import { findPath } from "../path";

export interface Point {
  x: number;
  y: number;
}

const TILES_PER_SEC = 5;

/** A free point, given as a figure's middle and feet, as the corner of its cell. */
function cellAt({ x, y }: Point): Point {
  return { x: x - TILE / 2, y: y - TILE };
}

/** How a figure gets about: along tiles inside, and through free points outside the door. */
export class Walk {
  px: number;
  py: number;
  tile: Tile;
  goal: Spot;
  heading: "front" | "back" | "side" = "front";
  /** Facing left while seen from the side. */
  flip = false;
  /** Walked time in ms, for the legs. */
  clock = 0;
  /** How much faster than a walk. */
  speedMul = 1;
  private path: Tile[] = [];
  private pre: Point[] = [];
  private post: Point[] = [];

  constructor(
    private readonly map: TileMap,
    start: Spot,
  ) {
    this.tile = { x: start.x, y: start.y };
    this.goal = start;
    this.px = start.x * TILE + start.ox;
    this.py = start.y * TILE;
  }

  get moving(): boolean {
    return this.path.length + this.pre.length + this.post.length > 0;
  }

  get arrived(): boolean {
    return !this.moving && sameTile(this.tile, this.goal);
  }

  /** Heads for a spot, finishing the step it is in; without a way there it keeps its old goal. */
  goTo(spot: Spot): void {
    if (sameTile(spot, this.goal)) return;
    const underWay = this.path[0];
    const route = findPath(this.map, underWay ?? this.tile, spot);
    if (!route) return;
    this.goal = spot;
    this.path = underWay ? [underWay, ...route] : route;
  }

  /** Goes no further than the step it is in. */
  halt(): void {
    const underWay = this.path[0];
    this.path = underWay ? [underWay] : [];
    this.goal = { ...(underWay ?? this.tile), facing: this.goal.facing, ox: 0, seated: false };
  }

  /** Is there at once. */
  jumpTo(spot: Spot): void {
    this.path = [];
    this.tile = { x: spot.x, y: spot.y };
    this.goal = spot;
    this.px = spot.x * TILE + spot.ox;
    this.py = spot.y * TILE;
  }

  /** Stands at a free point and goes through the others before its way inside. */
  appearAt(x: number, feetY: number, via: readonly Point[]): void {
    const cell = cellAt({ x, y: feetY });
    this.px = cell.x;
    this.py = cell.y;
    this.pre = via.map(cellAt);
  }

  /** Goes on through these free points once its way inside has ended at the door. */
  walkOutVia(via: readonly Point[]): void {
    this.post = via.map(cellAt);
  }

  /** Drops the way out; who is already outside comes back in through `via`. */
  turnBack(via: readonly Point[]): void {
    const outside = this.py > this.map.h * TILE - TILE;
    this.post = [];
    if (outside && !this.pre.length) this.pre = via.map(cellAt);
  }

  advance(dtMs: number): void {
    const free = this.pre.length ? this.pre : this.path.length ? null : this.post;
    if (free) {
      if (free.length && this.step(free[0]!, dtMs)) free.shift();
      return;
    }
    const next = this.path[0]!;
    const last = this.path.length === 1;
    if (!this.step({ x: next.x * TILE + (last ? this.goal.ox : 0), y: next.y * TILE }, dtMs)) return;
    this.tile = next;
    this.path.shift();
  }

  private step(to: Point, dtMs: number): boolean {
    const move = (TILES_PER_SEC * TILE * dtMs * this.speedMul) / 1000;
    this.clock += dtMs * this.speedMul;
    const [dx, dy] = [to.x - this.px, to.y - this.py];
    if (Math.abs(dy) > Math.abs(dx)) this.heading = dy < 0 ? "back" : "front";
    else if (Math.abs(dx) > 0.5) {
      this.heading = "side";
      this.flip = dx < 0;
    }
    const distance = Math.hypot(dx, dy);
    if (distance <= move) {
      this.px = to.x;
      this.py = to.y;
      return true;
    }
    this.px += (dx / distance) * move;
    this.py += (dy / distance) * move;
    return false;
  }
}
