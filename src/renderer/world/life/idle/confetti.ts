/*
 * Throws bits of coloured paper into the air and redraws them at each update until their time is
 * up.
 */
import { LivePaint } from "../../surface";

const COLORS = [0xf2c230, 0xe04040, 0x40a0e0, 0x50e070, 0xe070d0, 0xf4f4f8];
const FALL = 120;

interface Bit {
  x: number;
  y: number;
  vx: number;
  vy: number;
  color: number;
  left: number;
}

export class Confetti extends LivePaint {
  private bits: Bit[] = [];

  constructor(private readonly random: () => number) {
    super();
  }

  burst(x: number, y: number, count: number): void {
    const within = (from: number, to: number) => from + this.random() * (to - from);
    for (let i = 0; i < count; i++)
      this.bits.push({
        x,
        y,
        vx: within(-35, 35),
        vy: within(-90, -30),
        color: COLORS[Math.floor(this.random() * COLORS.length)]!,
        left: within(1400, 2000),
      });
  }

  get falls(): boolean {
    return this.bits.length > 0;
  }

  sweepUp(): void {
    this.bits = [];
  }

  update(dtMs: number): void {
    // After sweepUp the layer is still visible for one more update, which clears the last picture;
    // from then on updates cost nothing.
    if (!this.bits.length && !this.visible) return;
    const seconds = dtMs / 1000;
    for (const bit of this.bits) {
      bit.left -= dtMs;
      // The y axis points down, so bits start with a negative speed: one thrown at -60 turns after
      // half a second.
      bit.vy += FALL * seconds;
      bit.x += bit.vx * seconds;
      bit.y += bit.vy * seconds;
    }
    this.bits = this.bits.filter(({ left }) => left > 0);
    this.visible = this.bits.length > 0;
    this.clear();
    for (const { x, y, color } of this.bits) this.rect(Math.round(x), Math.round(y), 2, 2, color);
    this.done();
  }
}
