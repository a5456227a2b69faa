/*
 * Runs the boy's secret carrom games and how they are broken up. tempt starts a game at the table;
 * while it is played, update asks whether the supervisor is noticed. If the boy sees him the game
 * ends at once; if he stands behind, staff is told to throw, its "throw" word launches the can,
 * and the can's hit mark ends the game. Each way out sets a pause before the next temptation.
 */
import { OFFICE, TILE, type Tile } from "../../layout";
import { notices } from "../../staff/catching";
import type { Staff } from "../../staff/staff";
import { sayAbove } from "../idle/agents";
import type { Moment, Office } from "../part";
import type { Stand } from "../places";
import { reachable } from "../reach";
import { ThrownCan } from "./can";
import { type CarromTable, SEATS } from "./table";

/** West of the board, behind the boy's back. */
const BEHIND: Stand = { x: 19, y: 5, facing: "right" };
const FAR_TILES = 10;
const CAN_RESTS: readonly Tile[] = [
  { x: 26, y: 8 },
  { x: 27, y: 8 },
  { x: 25, y: 8 },
  { x: 26, y: 9 },
];
/** How seldom the boy thinks of a game, and how long he keeps off it afterwards. */
const TEMPTED_MS = 120_000;
/**
 * In ms at speed 1; keepOff divides them by the office's speed.
 */
const OFF_MS = { played: 300_000, noticed: 90_000, hit: 180_000 };

/**
 * From a figure's upper left corner to the point on the floor where it stands.
 */
const feet = ({ view }: Staff["boy"]) => ({ x: view.x + 8, y: view.y + 14 });

/** The office boy plays carrom when nobody looks, and the supervisor looks for him. */
export class BoyAtPlay {
  private readonly can = new ThrownCan();
  private canAt: Tile = SEATS[0];
  /**
   * True from the order to throw until the hit or the end of the game; meanwhile nobody is watched
   * for and no second throw is ordered.
   */
  private catching = false;
  private quiet = false;
  private offUntil = 0;
  private readonly counts = { joined: 0, noticed: 0, caught: 0 };

  constructor(
    private readonly office: Office,
    private readonly table: CarromTable,
    private readonly staff: Staff,
  ) {
    office.layers.air.addChild(this.can);
    // Staff gets a place to sneak up to only while there is a game to catch him at.
    staff.catchFrom = () => (this.playing && !this.catching && !this.quiet ? BEHIND : null);
    staff.onCan = (word) => {
      if (word === "throw") this.toss();
      else if (word === "pickCan") this.can.take();
      else this.catching = false;
    };
  }

  /** A game goes on, or its can flies. */
  get moves(): boolean {
    return this.table.game !== null || this.can.flies;
  }

  private get playing(): boolean {
    const { game } = this.table;
    return Boolean(game?.started && game.players.includes("boy"));
  }

  report() {
    const { boy } = this.staff;
    const { x, y } = boy.at;
    return { ...this.counts, playing: this.playing, at: { x, y } };
  }

  /** From now on the supervisor lets him play. */
  leaveAlone(): void {
    this.quiet = true;
  }

  /** Now and then he thinks of a game; `free` agents are those he may ask. */
  tempt({ wall, now }: Moment, free: () => readonly string[], away: number): void {
    const { boy, supervisor } = this.staff;
    const { random, speed } = this.office;
    // SEATS[0] is the boy's, as join names him first.
    const unwatched = Math.hypot(supervisor.at.x - SEATS[0].x, supervisor.at.y - SEATS[0].y) >= FAR_TILES;
    const idle = !this.table.game && away < 2 && now >= this.offUntil && boy.isResting;
    // The chance grows with the time passed, so the frame rate doesn't matter: 16 ms at speed 1
    // give 16 / 120,000, on average one game in two minutes of idle, unwatched time.
    if (idle && unwatched && random() < (wall * speed()) / TEMPTED_MS) this.join(free());
  }

  update({ dt, now }: Moment): void {
    if (this.playing && !this.catching) this.watch(now);
    if (this.can.update(dt).includes("hit")) this.hit(now);
  }

  join(free: readonly string[]): void {
    // With nobody free the index is 0 and the partner undefined, so no game starts.
    const partner = free[Math.floor(this.office.random() * free.length)];
    if (!partner) return;
    this.counts.joined++;
    this.table.start(["boy", partner]);
  }

  /** A game with him is over. */
  played(now: number): void {
    this.catching = false;
    this.keepOff(now, OFF_MS.played);
  }

  end(): void {
    this.catching = false;
    this.can.take();
    // take only forgets the toss; this update wipes the can from the picture without waiting for a
    // frame.
    this.can.update(0);
  }

  private keepOff(now: number, ms: number): void {
    // A shorter pause never cuts a longer one: 90,000 for being noticed changes nothing right
    // after 300,000 for a game played.
    this.offUntil = Math.max(this.offUntil, now + ms / this.office.speed());
  }

  private watch(now: number): void {
    const { boy, supervisor } = this.staff;
    const noticed = notices(boy.at, SEATS[0].facing, supervisor.at);
    if (noticed === "sees") {
      boy.shout("Boss!", 1600);
      // The players must be read before table.end, which sets the game to null.
      for (const key of this.table.game!.players)
        if (key !== "boy") sayAbove(this.office, key, "warning", "Hey!", 1600);
      this.counts.noticed++;
      this.table.end();
      this.keepOff(now, OFF_MS.noticed);
      this.staff.cleanUp();
    } else if (noticed === "behind" && !this.quiet) {
      this.staff.throwCan();
      this.catching = true;
    }
  }

  private toss(): void {
    const [from, hit] = [feet(this.staff.supervisor), feet(this.staff.boy)];
    const x = (OFFICE.map.w - 1) * TILE - 2;
    // Prolongs the line from thrower through boy to the wall. From (300, 90) through (392, 94) to
    // x 462 it gives 94 + 4 * 70 / 92, about 97. The 1 avoids dividing by zero when both stand at
    // the same x.
    const y = hit.y + ((hit.y - from.y) * (x - hit.x)) / (hit.x - from.x || 1);
    this.canAt = CAN_RESTS.find((tile) => reachable(OFFICE.map, tile)) ?? SEATS[0];
    const rest = { x: this.canAt.x * TILE + 8, y: this.canAt.y * TILE + 14 };
    this.can.start({ from, hit, wall: { x, y: Math.max(48, Math.min(192, y)) }, rest });
  }

  private hit(now: number): void {
    this.catching = false;
    // He has left in the meantime.
    if (!this.playing) {
      this.can.take();
      return;
    }
    this.counts.caught++;
    this.table.end();
    this.keepOff(now, OFF_MS.hit);
    this.staff.saySorry(this.canAt);
  }
}
