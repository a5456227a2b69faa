import { OFFICE, RETINUE_SIZE, retinueSpot, type Spot, sameTile, type Tile } from "../layout";
import { tilesAround } from "../life/reach";

type Purpose = "desk" | "intern" | "lounge" | "whiteboard" | "shelf";

const { desks, interns, sofas, whiteboard, shelf, overflow } = OFFICE;

/** The spots each purpose draws from, in the order in which they are offered. */
export const POOLS: Readonly<Record<Purpose, readonly Spot[]>> = {
  desk: [...desks, ...overflow.desk],
  intern: [...interns, ...overflow.intern],
  lounge: [...sofas, ...overflow.lounge],
  whiteboard: [...whiteboard, ...overflow.desk],
  shelf: [...shelf, ...overflow.desk],
};

/** A seat at one's agent's desk is held like the others, but chosen by `gather`; so is where an errand leads, by `stand`. */
type Held = Purpose | "gathered" | "errand";

/** What a figure keeps while it is elsewhere. */
const OWN: ReadonlySet<Held> = new Set(["desk", "intern", "gathered", "errand"]);

export function isDesk(spot: Tile): boolean {
  return desks.some((desk) => sameTile(desk, spot));
}

/** Not merely somewhere on the floor. */
export function hasPlace(home: Tile): boolean {
  return POOLS.desk.some((spot) => sameTile(spot, home));
}

function nearest(spots: readonly Spot[], { x, y }: Tile): Spot | undefined {
  const distance = (spot: Spot) => Math.abs(spot.x - x) + Math.abs(spot.y - y);
  return spots.reduce<Spot | undefined>(
    (best, spot) => (best && distance(best) <= distance(spot) ? best : spot),
    undefined,
  );
}

/** Who sits where: one spot a figure and purpose, no tile twice while there are free ones. */
export class Seats {
  private readonly claims = new Map<Held, Map<string, Spot>>();
  /** Subagents gathered at their agent's desk, by seat number. */
  readonly retinue = new Map<string, number>();
  /** Those at their own seat. */
  private readonly home = new Set<string>();

  held(key: string, purpose: Purpose): Spot | undefined {
    return this.claims.get(purpose)?.get(key);
  }

  claim(key: string, purpose: Purpose, near?: Tile): Spot {
    for (const [other, held] of this.claims) if (other !== purpose && !OWN.has(other)) held.delete(key);
    if (!OWN.has(purpose)) this.home.delete(key);
    const known = this.held(key, purpose);
    if (known) return known;
    const pool = POOLS[purpose];
    const taken = [...(this.claims.get(purpose)?.values() ?? [])];
    const open = pool.filter((spot) => !taken.some((other) => sameTile(other, spot)));
    // Nor its own place in the aisle, which somebody else may get.
    const free = open.filter((spot) => !this.taken(spot));
    const real = purpose === "desk" ? free.filter(isDesk) : free;
    const spot = (near ? nearest(real.length ? real : free, near) : free[0]) ?? this.takeOver(purpose);
    const place = spot ?? this.standAbout(pool.at(-1)!);
    this.hold(key, purpose, place);
    return place;
  }

  /** For whom no place is left there is still the floor, at best with room for a name between them and the others. */
  private standAbout(last: Spot): Spot {
    const free = tilesAround(OFFICE.map, last).filter((each) => !this.taken(each));
    const others = [...this.claims.values()].flatMap((held) => [...held.values()]);
    const tile =
      free.find(({ x, y }) => others.every((other) => Math.abs(other.x - x) > 1 || Math.abs(other.y - y) > 1)) ??
      free[0];
    return tile ? { ...last, ...tile, seated: false } : last;
  }

  /** Who goes back to its own seat keeps its sofa place, until there is no other for somebody else. */
  goHome(key: string): void {
    this.home.add(key);
  }

  private takeOver(purpose: Purpose): Spot | undefined {
    if (OWN.has(purpose)) return undefined;
    const held = [...(this.claims.get(purpose) ?? [])];
    const there = held.filter(([key]) => !this.home.has(key));
    const kept = held.find(([key, spot]) => this.home.has(key) && !there.some(([, other]) => sameTile(other, spot)));
    if (kept) this.claims.get(purpose)?.delete(kept[0]);
    return kept?.[1];
  }

  /** Who stands for want of a desk gets one that has become free. */
  moveUp(key: string): Spot | null {
    const spot = this.held(key, "desk");
    if (!spot || isDesk(spot)) return null;
    const taken = [...(this.claims.get("desk")?.values() ?? [])];
    const free = desks.find((desk) => !taken.some((other) => sameTile(other, desk)));
    if (free) this.hold(key, "desk", free);
    return free ?? null;
  }

  /** Two agents change desks. */
  trade(a: string, b: string): void {
    const [from, to] = [this.held(a, "desk"), this.held(b, "desk")];
    if (!from || !to) return;
    this.hold(a, "desk", to);
    this.hold(b, "desk", from);
  }

  private hold(key: string, purpose: Held, spot: Spot): void {
    const held = this.claims.get(purpose) ?? new Map<string, Spot>();
    this.claims.set(purpose, held.set(key, spot));
  }

  /** The next free seat around an agent's desk; an agent without a real desk gathers nobody. */
  gather(parentId: string, parentHome: Tile | undefined, key: string): Spot | null {
    if (!parentHome || !isDesk(parentHome)) return null;
    const taken = new Set([...this.retinue].filter(([other]) => other.startsWith(`${parentId}/`)).map(([, n]) => n));
    const open = Array.from({ length: RETINUE_SIZE }, (_, n) => ({ n, spot: retinueSpot(parentHome, n)! }));
    const seat = open.find(({ n, spot }) => !taken.has(n) && !this.taken(spot, key));
    if (!seat) return null;
    this.retinue.set(key, seat.n);
    this.hold(key, "gathered", seat.spot);
    return seat.spot;
  }

  /** Whether anybody but this one stands there or is expected. */
  taken(tile: Tile, key?: string): boolean {
    if (key !== "librarian" && sameTile(tile, OFFICE.lectern)) return true;
    return [...this.claims.values()].some((held) => [...held].some(([by, at]) => by !== key && sameTile(at, tile)));
  }

  /** Keeps a tile for one on an errand: agent, staff or caller. */
  stand(key: string, { x, y }: Tile): void {
    this.hold(key, "errand", { x, y, facing: "down", ox: 0, seated: false });
  }

  leave(key: string): void {
    this.claims.get("errand")?.delete(key);
  }

  release(key: string): void {
    this.retinue.delete(key);
    this.home.delete(key);
    for (const held of this.claims.values()) held.delete(key);
  }
}
