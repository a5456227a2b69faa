/*
 * Keeps the outdoor signs as painted sprites and compares a JSON key of their content before
 * painting a board again. Painting the billboard yields the x of the scoreboard, so a new name may
 * move the scores; that is why both name and score end in paintScores.
 */
import { Container, type Sprite } from "pixi.js";
import type { TileMap } from "../layout";
import type { Paint } from "../paint";
import { still } from "../surface";
import { drawHiringSign, type Identity, paintBillboard, paintScoreboard, type ScoreRow, scoreboardRows } from "./signs";

const NORTH_LAWN = { x: 0, y: -64, w: 480, h: 66 };

/** The three signs outside, each repainted only when it says something else. */
export class Signs {
  readonly view = new Container({ eventMode: "none", interactiveChildren: false });
  private readonly board = new Container();
  private readonly scores = new Container();
  /** On the pavement, behind who passes there. */
  readonly sign: Sprite;
  private rows: ScoreRow[] = [];
  private scoreX: number | undefined;
  private painted = "";
  private named = "";

  constructor(map: TileMap) {
    this.sign = still({ x: 0, y: 264, w: 200, h: 44 }, (g) => drawHiringSign(g, map));
    // The hiring sign stays out of this view; it is for the caller to place.
    this.view.addChild(this.board, this.scores);
  }

  hiring(open: boolean): void {
    if (this.sign.visible !== open) this.sign.visible = open;
  }

  name(name: string | null, identity?: Identity): void {
    const key = JSON.stringify([name, identity]);
    if (key === this.named) return;
    this.named = key;
    this.repaint(this.board, (g) => {
      this.scoreX = paintBillboard(g, name, identity);
    });
    // Has to follow the repaint, which sets scoreX. It does nothing when neither the rows nor
    // their place changed.
    this.paintScores();
  }

  score(agents: readonly { name: string; lines: number }[]): ScoreRow[] {
    this.rows = scoreboardRows(agents);
    this.paintScores();
    return this.rows;
  }

  private paintScores(): void {
    const key = JSON.stringify([this.rows, this.scoreX]);
    if (key === this.painted) return;
    this.painted = key;
    this.repaint(this.scores, (g) => paintScoreboard(g, this.rows, this.scoreX));
  }

  private repaint(layer: Container, draw: (g: Paint) => void): void {
    // By default Pixi keeps a texture when its sprite is destroyed; the options free the old one
    // and its source as well.
    for (const old of layer.removeChildren()) old.destroy({ texture: true, textureSource: true });
    layer.addChild(still(NORTH_LAWN, draw));
  }
}
