/*
 * Draws a carrom game from bare counts of coins and the last strike. The table hands over coins
 * and strikes, and update ages the striker and repaints under a key made of the counts and the
 * striker's rounded position. It knows no rules of the game and no real paths of coins.
 */
import { LivePaint } from "../../surface";
import type { Coins } from "./game";

const QUEEN = { x: 16, y: 11 };
/** Where the coins lie around the queen, black and white in turn. */
const RINGS = [
  [0, -3],
  [3, -2],
  [4, 0],
  [3, 2],
  [0, 3],
  [-3, 2],
  [-4, 0],
  [-3, -2],
  [0, -5],
  [6, -4],
  [7, 0],
  [6, 4],
  [0, 5],
  [-6, 4],
  [-7, 0],
  [-6, -4],
] as const;
const SIDES = [
  { x: 5, y: 11 },
  { x: 27, y: 11 },
] as const;
/**
 * The striker slides for 500 ms, then rests on the queen's spot until 700.
 */
const SLIDE_MS = 500;
const SHOWN_MS = 700;
const INK = 0x2a2a32;
const PALE = 0xf4f4f8;

/** The coins on the carrom table, and the striker that slides among them. */
export class CarromBoard extends LivePaint {
  private coins: Readonly<Coins> | null = null;
  private struck: { from: { x: number; y: number }; age: number } | null = null;

  constructor(x: number, y: number, depth: number) {
    super();
    this.position.set(x, y);
    this.zIndex = depth;
  }

  strike(player: number): void {
    this.struck = { from: SIDES[player]!, age: 0 };
  }

  /** None: the table is empty. */
  setCoins(coins: Readonly<Coins> | null): void {
    // Copied because Carrom counts its coins down in place; the board changes only with the next
    // call.
    this.coins = coins && { ...coins };
    if (!coins) this.struck = null;
  }

  update(dtMs: number): void {
    if (this.struck) this.struck.age += dtMs;
    if (this.struck && this.struck.age > SHOWN_MS) this.struck = null;
    const striker = this.strikerAt();
    const { black = 0, white = 0, queen = 0 } = this.coins ?? {};
    this.redraw(`${black}/${white}/${queen}/${striker?.x},${striker?.y}`, (g) => {
      const left = [black, white];
      RINGS.forEach(([dx, dy], i) => {
        // Places alternate in colour until one runs out, then the other fills in. With 2 black and
        // 5 white, places 0 and 2 are black, and 1, 3, 4, 5 and 6 white.
        const kind = left[i % 2] ? i % 2 : 1 - (i % 2);
        if (!left[kind]) return;
        left[kind]--;
        g.rect(QUEEN.x + dx - 1, QUEEN.y + dy, 2, 1, kind ? PALE : INK);
        g.rect(QUEEN.x + dx - 1, QUEEN.y + dy + 1, 2, 1, kind ? 0xb8b8c4 : 0x14111c);
      });
      if (queen) g.rect(QUEEN.x - 1, QUEEN.y - 1, 3, 3, 0xd8303e);
      if (!striker) return;
      g.rect(striker.x - 1, striker.y - 1, 3, 3, INK);
      g.rect(striker.x, striker.y, 1, 1, 0xffffff);
    });
  }

  private strikerAt() {
    if (!this.struck) return null;
    const { from, age } = this.struck;
    const way = Math.min(1, age / SLIDE_MS);
    // From x 5 after 250 ms, half the way to 16 is 10.5, drawn at 11.
    return { x: Math.round(from.x + (QUEEN.x - from.x) * way), y: Math.round(from.y + (QUEEN.y - from.y) * way) };
  }
}
