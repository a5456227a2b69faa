import { MINUTE } from "../../../shared/times";
/** The office's own weather: it makes no claim about the person's. */
export type Weather = "clear" | "cloud" | "rain";
export const WEATHERS: readonly Weather[] = ["clear", "cloud", "rain"];

/** How long it stays, in minutes. */
const SPELL: Record<Weather, readonly [number, number]> = { clear: [20, 40], cloud: [8, 15], rain: [4, 8] };

/** Goes from clear to clouds, and from there on to rain or back. */
export class Spells {
  now: Weather;
  private left: number;

  constructor(private readonly random: () => number) {
    this.now = WEATHERS[Math.floor(random() * WEATHERS.length)]!;
    this.left = this.spell();
  }

  tick(ms: number): void {
    this.left -= ms;
    if (this.left > 0) return;
    this.now = this.now !== "cloud" ? "cloud" : this.random() < 0.7 ? "clear" : "rain";
    this.left = this.spell();
  }

  private spell(): number {
    const [least, most] = SPELL[this.now];
    return (least + this.random() * (most - least)) * MINUTE;
  }
}
