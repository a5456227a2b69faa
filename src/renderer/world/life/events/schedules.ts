import { MINUTE } from "../../../../shared/times";

export type RareEvent = "drill" | "cut" | "pigeon";
const RARE: readonly RareEvent[] = ["drill", "cut", "pigeon"];

/** Something out of the ordinary every hour or two. */
export class Rare {
  private left: number;

  constructor(
    private readonly random: () => number,
    private readonly speed: () => number,
  ) {
    this.left = (20 + random() * 40) * MINUTE;
  }

  next(ms: number): RareEvent | null {
    this.left -= ms * this.speed();
    if (this.left > 0) return null;
    this.begun();
    return RARE[Math.floor(this.random() * RARE.length)]!;
  }

  /** One happens now: the next is far off. */
  begun(): void {
    this.left = (60 + this.random() * 60) * MINUTE;
  }
}

/** A courier every quarter of an hour or so, and a pizza for the first task that is done late in the evening. */
export class Deliveries {
  private left: number;
  private pizzaHad = false;

  constructor(
    private readonly random: () => number,
    private readonly speed: () => number,
  ) {
    this.left = this.wait();
  }

  courierDue(ms: number): boolean {
    this.left -= ms * this.speed();
    if (this.left > 0) return false;
    this.left = this.wait();
    return true;
  }

  pizzaFor(hour: number): boolean {
    const late = hour >= 20;
    const orders = late && !this.pizzaHad;
    this.pizzaHad = late;
    return orders;
  }

  private wait(): number {
    return (15 + this.random() * 10) * MINUTE;
  }
}
