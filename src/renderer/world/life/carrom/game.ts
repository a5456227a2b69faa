/**
 * Simulates a carrom game by chance alone, with no geometry. Calls to update run down a wait, and
 * when it is over one strike happens: a pocketed coin scores and keeps the turn, a miss passes it
 * on. The returned strokes tell the table what to show. After "over", update returns nothing more.
 */
type Coin = "black" | "white" | "queen";
export type Coins = Record<Coin, number>;

export type Stroke =
  | { type: "strike"; player: number }
  | { type: "pocket"; player: number; coin: Coin }
  | { type: "over"; winner: number };

const BETWEEN_MS = 2400;
const MOST_STRIKES = 26;
const QUEEN_POINTS = 3;

/** One game of carrom between two: who strikes, what falls, who wins. */
export class Carrom {
  readonly scores = [0, 0];
  readonly coins: Coins = { black: 9, white: 9, queen: 1 };
  strikes = 0;
  over = false;
  private turn = 0;
  private wait: number;

  constructor(
    private readonly random: () => number,
    private readonly speed: () => number,
  ) {
    this.wait = BETWEEN_MS / 2 / speed();
  }

  /** What happened in so many ms: a stroke at most. */
  update(ms: number): Stroke[] {
    if (this.over) return [];
    this.wait -= ms;
    if (this.wait > 0) return [];
    // Between 1,920 and 2,880 ms at speed 1. Time left over from a long frame is dropped, so
    // strikes never pile up.
    this.wait = (BETWEEN_MS * (0.8 + this.random() * 0.4)) / this.speed();
    const player = this.turn;
    this.strikes++;
    const strokes: Stroke[] = [{ type: "strike", player }];
    const coin = this.random() < 0.5 ? this.fallen() : null;
    if (coin) {
      this.coins[coin]--;
      this.scores[player]! += coin === "queen" ? QUEEN_POINTS : 1;
      strokes.push({ type: "pocket", player, coin });
    } else this.turn = 1 - player;
    const left = this.coins.black + this.coins.white + this.coins.queen;
    if (!left || this.strikes >= MOST_STRIKES) {
      this.over = true;
      strokes.push({ type: "over", winner: this.scores[1]! > this.scores[0]! ? 1 : 0 });
    }
    return strokes;
  }

  private fallen(): Coin | null {
    if (this.coins.queen && this.random() < 0.1) return "queen";
    // Only colours still on the table are drawn from; once both are gone the queen falls without
    // the 0.1 chance.
    const kinds = (["black", "white"] as const).filter((kind) => this.coins[kind]);
    return kinds[Math.floor(this.random() * kinds.length)] ?? (this.coins.queen ? "queen" : null);
  }
}
