/*
 * Brings three kinds of desk items in line with the crew on each `update`. Books and stools are
 * sprites tied to a figure and its seat, and both go through `keep`, which destroys what no longer
 * fits before it makes what is lacking. Piles belong to a desk's coordinates instead, and are
 * redrawn from the count of files of the agent whose home it is. All of them are added to the one
 * layer given, where their `zIndex` places them between the figures and each other.
 */
import type { Container, Sprite } from "pixi.js";
import { INK } from "../../pixel/palette";
import type { Character } from "../agent/character";
import { type Spot, TILE } from "../layout";
import type { Paint } from "../paint";
import { LivePaint } from "../surface";
import { standing } from "../textures";
import type { Crew } from "./crew";
import { isDesk } from "./seats";
import { agentColor } from "./wallNotes";

const MAX_PILE = 14;
const PILES = 2;

function drawBook(g: Paint, color: number): void {
  g.rect(0, 0, 8, 10, INK);
  g.rect(1, 1, 6, 8, color);
  g.rect(1, 1, 1, 8, 0x000000, 0.3);
  g.rect(3, 3, 3, 1, 0xffffff, 0.7);
  g.rect(3, 5, 3, 1, 0xffffff, 0.4);
  g.rect(7, 2, 1, 6, 0xf0ecdc);
}

function drawStool(g: Paint): void {
  g.rect(2, 19, 12, 1, 0x000000, 0.3);
  for (const x of [3, 11]) {
    g.rect(x - 1, 14, 4, 6, INK);
    g.rect(x, 14, 2, 5, 0x8a9099);
  }
  g.rect(1, 11, 14, 5, INK);
  g.rect(2, 12, 12, 3, 0x5f9e5f);
  g.rect(2, 12, 12, 1, 0x7fbe7a);
  g.rect(2, 14, 12, 1, 0x4a7e4a);
}

/** Sheets of paper, one a written file, on a desk whose tile's corner is at (x, y). */
function drawPiles(g: Paint, x: number, y: number, files: number): void {
  // More than 28 files look like 28. With 20, the first pile gets 14 sheets and the second the
  // remaining 6; with none, the loop doesn't run and nothing is drawn.
  const shown = Math.min(files, MAX_PILE * PILES);
  for (let pile = 0; MAX_PILE * pile < shown; pile++) {
    const sheets = Math.min(MAX_PILE, files - MAX_PILE * pile);
    // Piles are 6 pixels apart but 8 wide with their outline, so the second covers the right edge
    // of the first.
    const [left, bottom] = [x + 2 + 6 * pile, y + 11];
    g.rect(left - 1, bottom, 8, 1, INK);
    for (let i = 0; i < sheets; i++) {
      // Every third sheet lies a pixel to the right, so that the pile looks uneven; it depends on
      // the index alone, so a redraw doesn't shuffle the sheets.
      const sx = left + (i % 3 === 1 ? 1 : 0);
      const sy = bottom - 1 - i;
      g.rect(sx - 1, sy, 8, 1, INK);
      g.rect(sx, sy, 6, 1, i % 2 ? 0xe4ddc4 : 0xfaf8f0);
    }
    // Closes the outline one row above the top sheet, then paints that sheet plain white over
    // whichever shade the loop gave it.
    g.rect(left - 1, bottom - sheets - 1, 8, 1, INK);
    g.rect(left, bottom - sheets, 6, 1, 0xffffff);
  }
}

/** What lies and stands at the desks because of who sits there: handbooks, stools, piles of written files. */
export class DeskItems {
  private readonly books = new Map<string, { sprite: Sprite; home: Spot }>();
  private readonly stools = new Map<string, { sprite: Sprite; home: Spot }>();
  private readonly piles = new Map<string, LivePaint>();

  constructor(
    private readonly crew: Crew,
    private readonly layer: Container,
    private readonly openHandbook: (agentId: string) => void,
  ) {}

  /** The office pixels of each handbook's corner. */
  bookCorners(): { agentId: string; x: number; y: number }[] {
    return [...this.books].map(([agentId, { sprite }]) => ({ agentId, x: sprite.x, y: sprite.y }));
  }

  update(files: ReadonlyMap<string, number>): void {
    this.syncBooks();
    this.syncStools();
    this.syncPiles(files);
  }

  /** Keeps one sprite a figure, made anew when the figure got another seat. */
  private keep(
    kept: Map<string, { sprite: Sprite; home: Spot }>,
    wanted: readonly Character[],
    make: (figure: Character) => Sprite,
  ): void {
    // Homes are compared as objects, not by coordinates: an equal spot in a new object also gets a
    // new sprite. This loop has to run first, since a figure that moved is only given a sprite
    // below once its old entry is gone.
    for (const [key, { sprite, home }] of kept) {
      if (wanted.some((figure) => figure.key === key && figure.home === home)) continue;
      sprite.destroy();
      kept.delete(key);
    }
    for (const figure of wanted) {
      if (kept.has(figure.key)) continue;
      const sprite = make(figure);
      kept.set(figure.key, { sprite, home: figure.home });
      this.layer.addChild(sprite);
    }
  }

  private syncBooks(): void {
    this.keep(this.books, this.crew.seated(), ({ key, home }) => {
      const color = agentColor(key);
      const book = standing(`book/${color}`, { x: 0, y: 0, w: 8, h: 10 }, (g) => drawBook(g, color));
      // The book lies on the tile above the seat, yet takes its depth from the seat's row, just
      // below the 0.5 of the piles, which therefore cover it.
      book.position.set(home.x * TILE + 1, (home.y - 1) * TILE + 2);
      book.zIndex = home.y * TILE + 0.4;
      // Without this Pixi would send the sprite no pointer events, and the tap below would never
      // arrive.
      book.eventMode = "static";
      book.cursor = "pointer";
      book.on("pointertap", () => this.openHandbook(key));
      return book;
    });
  }

  private syncStools(): void {
    const { figures, seats } = this.crew;
    // A key in the retinue that has no figure yields nothing here. One who leaves loses the stool
    // at once, while still walking out.
    const gathered = [...seats.retinue.keys()].flatMap((key) => figures.get(key) ?? []).filter((one) => !one.leaving);
    this.keep(this.stools, gathered, ({ home }) => {
      const stool = standing("stool", { x: 0, y: 0, w: 16, h: 20 }, drawStool);
      stool.position.set(home.x * TILE + home.ox, home.y * TILE);
      // Behind its sitter, who would otherwise seem to carry it.
      stool.zIndex = home.y * TILE + 7.5;
      return stool;
    });
  }

  private syncPiles(files: ReadonlyMap<string, number>): void {
    // Keyed by desk, so when two agents trade desks, each pile is redrawn at the next update with
    // its new owner's count. Agents in the aisle or on the floor have no pile.
    const owned = new Map<string, number>();
    for (const [id, count] of files) {
      const home = this.crew.figures.get(id)?.home;
      if (count > 0 && home && isDesk(home)) owned.set(`${home.x},${home.y}`, count);
    }
    for (const [desk, count] of owned) {
      const pile = this.piles.get(desk) ?? this.newPile(desk);
      // The key "2,4" becomes column 2, row 4, and the sheets are drawn on row 3, the tile above
      // the seat.
      const [x, y] = desk.split(",").map(Number) as [number, number];
      pile.redraw(String(count), (g) => drawPiles(g, x * TILE, (y - 1) * TILE, count));
    }
    // A desk without files is wiped but keeps its paint, which the next owner's pile uses again.
    for (const [desk, pile] of this.piles) if (!owned.has(desk)) pile.redraw("", () => {});
  }

  private newPile(desk: string): LivePaint {
    const pile = new LivePaint();
    pile.zIndex = Number(desk.split(",")[1]) * TILE + 0.5;
    this.piles.set(desk, pile);
    this.layer.addChild(pile);
    return pile;
  }
}
