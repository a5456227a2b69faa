/** A full jar lasts one idle agent so long. */
const JAR_MS = 30 * 60_000;
const CUP = { water: 0.04, coffee: 0.12 };
const LOW = { water: 0.2, coffee: 0.25 };
const RISE_MS = 900;
const FILL_MS = 2200;

/** What there is to drink: it runs low, and the office boy sees to it. */
export class Supplies {
  water = 1;
  coffee = 1;
  /** The level that is seen: a new jar's rises as it is put in. */
  private shown = 1;
  private jar = true;
  private filled: number | null = null;

  constructor(
    private readonly speed: () => number,
    private readonly waterSpeed: () => number,
  ) {}

  get waterLow(): boolean {
    return this.water < LOW.water;
  }

  get coffeeLow(): boolean {
    return this.coffee < LOW.coffee;
  }

  /** The jar is being changed. */
  get changing(): boolean {
    return !this.jar;
  }

  sip(what: "water" | "coffee"): void {
    this[what] = Math.max(0, this[what] - CUP[what]);
  }

  brew(): void {
    this.coffee = 1;
  }

  takeJar(): void {
    this.jar = false;
  }

  openTap(): void {
    this.filled = 0;
  }

  closeTap(): void {
    this.filled = null;
  }

  newJar(): void {
    Object.assign(this, { jar: true, water: 1, shown: 0 });
  }

  /** A change that was cut short leaves the old jar in its place and no tap running. */
  putBack(): void {
    this.jar = true;
    this.closeTap();
  }

  update(wall: number, dt: number, idle: number): void {
    this.water = Math.max(0, this.water - (idle * wall * this.waterSpeed()) / JAR_MS);
    this.shown = Math.min(this.water, this.shown + dt / RISE_MS);
    if (this.filled !== null) this.filled = Math.min(1, this.filled + (dt * this.speed()) / FILL_MS);
  }

  levels() {
    return { water: this.shown, jar: this.jar, coffee: this.coffee, filling: this.filled };
  }
}
