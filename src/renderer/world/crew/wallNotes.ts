import { textWidth } from "../../pixel/font";
import { INK, paletteFor } from "../../pixel/palette";
import { type OfficeAgent, placeFor } from "../../state/fold";
import { OFFICE, TILE } from "../layout";
import { type Paint, write } from "../paint";
import { LivePaint } from "../surface";
import type { Seats } from "./seats";

interface Note {
  color: number;
  /** A step of a plan, not yet a task. */
  dim: boolean;
}

const COLUMNS = 3;
const SHOWN = 9;

/** An agent's own colour, whatever it wears today. */
export function agentColor(id: string): number {
  return paletteFor(id, "senior").c;
}

/** Every agent's tasks as notes to do, doing and done; a plan's steps when it has no tasks. */
function notesOf(agents: readonly OfficeAgent[]): Note[][] {
  const columns: Note[][] = Array.from({ length: COLUMNS }, () => []);
  for (const { id, state } of agents) {
    if (placeFor(state.activity, false) === "gone") continue;
    const color = agentColor(id);
    for (const { status } of state.tasks ?? [])
      columns[status === "pending" ? 0 : status === "in_progress" ? 1 : 2]!.push({ color, dim: false });
    if (!state.tasks?.length) for (const _ of state.planSteps ?? []) columns[0]!.push({ color, dim: true });
  }
  return columns;
}

function drawNotes(g: Paint, columns: readonly Note[][]): void {
  const left = OFFICE.kanban.x * TILE;
  const width = Math.floor((OFFICE.kanban.w * TILE - 8) / COLUMNS);
  columns.forEach((notes, column) => {
    notes.slice(0, SHOWN).forEach(({ color, dim }, i) => {
      const [x, y] = [left + 5 + width * column + 7 * (i % 3), 11 + 5 * Math.floor(i / 3)];
      g.rect(x, y, 6, 4, color);
      if (dim) g.rect(x + 1, y + 1, 4, 2, 0xf2f4f8);
      else g.rect(x, y, 6, 1, 0xffffff, 0.35);
    });
  });
}

function drawPulled(g: Paint, columns: readonly number[]): void {
  if (!columns.length) return;
  const count = String(columns.length);
  const w = textWidth(count);
  const plate = 96 + Math.floor((TILE - w - 4) / 2);
  g.rect(plate, 19, w + 4, 9, INK);
  g.rect(plate + 1, 20, w + 2, 7, 0xf2c230);
  write(g, count, plate + 2, 21, INK);
  for (const column of columns) {
    const x = column * TILE + 5;
    g.rect(x - 1, 18, 6, 11, INK);
    g.rect(x, 19, 4, 9, 0xd83a3a);
    g.rect(x, 19, 1, 9, 0xffffff, 0.3);
  }
}

/** What hangs on the back wall because of the agents: notes on the board, books pulled out of the shelves. */
export class WallNotes {
  readonly board = new LivePaint();
  readonly books = new LivePaint();

  constructor(private readonly seats: Seats) {
    this.board.zIndex = 32;
    this.books.zIndex = 32;
  }

  draw(agents: readonly OfficeAgent[]): void {
    const notes = notesOf(agents);
    this.board.redraw(JSON.stringify(notes), (g) => drawNotes(g, notes));
    const readers = agents
      .filter(({ reading, state }) => reading && placeFor(state.activity, false, state.mode, true) === "shelf")
      .flatMap(({ id }) => this.seats.held(id, "shelf")?.x ?? []);
    this.books.redraw(readers.join(), (g) => drawPulled(g, readers));
  }
}
