import type { Container } from "pixi.js";
import { INK } from "../../pixel/palette";
import { OFFICE, TILE } from "../layout";
import type { Paint } from "../paint";
import { LivePaint } from "../surface";

/** What stands on a piece of furniture, drawn just in front of it. */
class OnTop extends LivePaint {
  constructor(kind: string, above: number) {
    super();
    const piece = OFFICE.furniture.find((each) => each.kind === kind)!;
    this.position.set(piece.x * TILE, piece.y * TILE);
    this.zIndex = (piece.y + piece.h) * TILE + above;
  }
}

const WATER = 0x8ac4f0;
const JAR_ROWS = 9;

/** The cooler's jar: how much water is left, or a bare cooler while it is changed. */
class CoolerJar extends OnTop {
  constructor() {
    super("cooler", 0.5);
  }

  set(water: number, present: boolean): void {
    const rows = Math.round(Math.max(0, Math.min(1, water)) * JAR_ROWS);
    this.redraw(`${present}/${rows}`, (g) => {
      if (!present) {
        g.rect(4, 0, 8, 2, INK);
        g.rect(5, 0, 6, 1, 0x7a8499);
        return;
      }
      g.rect(4, -10, 8, 12, INK);
      g.rect(3, -8, 10, 8, INK);
      g.rect(5, -9, 6, 10, 0xdbe8f4);
      g.rect(4, -7, 8, 6, 0xdbe8f4);
      for (let row = 0; row < rows; row++) {
        const y = -row;
        const wide = y <= -2 && y >= -7;
        g.rect(wide ? 4 : 5, y, wide ? 8 : 6, 1, WATER);
        g.rect(5, y, 2, 1, 0xb8e0fa);
      }
      if (rows && rows < JAR_ROWS) g.rect(5, 1 - rows, 6, 1, 0xe4f6ff);
    });
  }
}

/** The window in the coffee machine's tank; a red light when it is empty. */
class CoffeeTank extends OnTop {
  constructor() {
    super("counter", 4.5);
  }

  set(level: number): void {
    const columns = Math.round(Math.max(0, Math.min(1, level)) * 8);
    this.redraw(`${columns}`, (g) => {
      g.rect(51, -11, 8, 3, 0x241c28);
      if (columns) g.rect(51, -11, columns, 3, 0x8a5a2a);
      else g.rect(58, -11, 1, 1, 0xe04040);
    });
  }
}

/** A jar being filled at the sink, while somebody does that. */
class SinkFill extends OnTop {
  constructor() {
    super("counter", 4.6);
  }

  /** How far it is, from 0 to 1; none: the tap is off. */
  set(progress: number | null): void {
    const rows = progress === null ? -1 : Math.round(Math.min(1, progress) * 8);
    this.redraw(rows < 0 ? "" : `${rows}`, (g) => {
      if (rows >= 0) drawFilling(g, rows);
    });
  }
}

function drawFilling(g: Paint, rows: number): void {
  g.rect(25, -17, 9, 4, INK);
  g.rect(25, -16, 4, 17, INK);
  g.rect(26, -16, 7, 2, 0xd8dee8);
  g.rect(26, -15, 2, 15, 0xd8dee8);
  g.rect(29, -11, 8, 12, INK);
  g.rect(30, -10, 6, 10, 0xdbe8f4);
  if (rows) g.rect(30, -rows, 6, rows, WATER);
  if (rows < 8) g.rect(32, -13, 1, 13 - rows, 0xb8e0fa);
}

interface Levels {
  /** From 0 to 1, like the coffee. */
  water: number;
  /** The jar is in the cooler. */
  jar: boolean;
  coffee: number;
  /** How full the jar under the tap is; none: the tap is off. */
  filling: number | null;
}

export const FULL: Levels = { water: 1, jar: true, coffee: 1, filling: null };

/** What there is to drink, as one sees it on the cooler, the coffee machine and the sink. */
export class SuppliesView {
  private readonly jar = new CoolerJar();
  private readonly tank = new CoffeeTank();
  private readonly sink = new SinkFill();

  constructor(layer: Container) {
    layer.addChild(this.jar, this.tank, this.sink);
    this.show(FULL);
  }

  show({ water, jar, coffee, filling }: Levels): void {
    this.jar.set(water, jar);
    this.tank.set(coffee);
    this.sink.set(filling);
  }
}
