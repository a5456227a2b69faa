import type { Point } from "../../agent/walk";
import type { Ride } from "../../parcels/rider";

const STREET = { left: -264, right: 744, laneY: 307, doorX: 144, doorY: 276 };
/** A scooter stands with its front wheel at the door, the next behind it. */
const PARKED_X = STREET.doorX - 24;
const BEHIND = 30;
/** In pixels a ms. */
const RIDE = 0.1;
const WALK = 0.04;
const PAUSE_MS = { park: 500, mount: 400 };

/** How somebody comes from the street and leaves again; inside, time stands still until `finish`. */
export class Trip implements Ride {
  mode: Ride["mode"] = "ride";
  readonly scooter: Point = { x: STREET.left, y: STREET.laneY };
  readonly rider: Point = { x: STREET.doorX, y: STREET.laneY };
  private left = 0;

  private readonly parkedX: number;

  constructor(
    private readonly speed: () => number,
    /** How many stand there already. */
    before = 0,
  ) {
    this.parkedX = PARKED_X - BEHIND * before;
  }

  get onScooter(): boolean {
    return this.mode === "ride" || this.mode === "park" || this.mode === "mount" || this.mode === "leave";
  }

  /** What was to be done inside is done. */
  finish(): void {
    if (this.mode === "inside") this.mode = "return";
  }

  update(dtMs: number): void {
    const ms = dtMs * this.speed();
    const { scooter, rider } = this;
    switch (this.mode) {
      case "ride":
        scooter.x = Math.min(this.parkedX, scooter.x + RIDE * ms);
        if (scooter.x === this.parkedX) this.pause("park");
        return;
      case "park":
      case "mount":
        this.left -= ms;
        if (this.left <= 0) this.mode = this.mode === "park" ? "walk" : "leave";
        return;
      case "walk":
        rider.y = Math.max(STREET.doorY, rider.y - WALK * ms);
        if (rider.y === STREET.doorY) this.mode = "inside";
        return;
      case "return":
        rider.y = Math.min(STREET.laneY, rider.y + WALK * ms);
        if (rider.y === STREET.laneY) this.pause("mount");
        return;
      case "leave":
        scooter.x += RIDE * ms;
        if (scooter.x >= STREET.right) this.mode = "gone";
    }
  }

  private pause(mode: "park" | "mount"): void {
    this.mode = mode;
    this.left = PAUSE_MS[mode];
  }
}
