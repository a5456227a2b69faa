/*
 * Paints the state of the library over the office wall in two layers. Dusty books have a layer of
 * their own, whose key is just their ids; glowing books, new books and server plugs share the
 * other, whose key also holds an animation step while something there moves. Book ids become
 * positions through shelfSlot and bookAt.
 */
import { serverColor } from "../../chat/cards/mcp/mcpNames";
import { RACK_SLOTS } from "../furniture/decor";
import { OFFICE, TILE } from "../layout";
import type { Paint } from "../paint";
import { LivePaint } from "../surface";
import { bookAt, shelfSlot } from "./shelves";

/** An MCP server that agents use, as their program found it. */
export interface Server {
  name: string;
  health: "ok" | "attention" | "failed";
}

export interface Marks {
  glow: readonly string[];
  dusty: readonly string[];
  fresh: readonly string[];
}

/**
 * Items can share a slot; the Set draws such a book once, or its translucent glow would be laid on
 * twice.
 */
const books = (ids: readonly string[]) => [...new Set(ids.map(shelfSlot))].map(bookAt);

function drawDusty(g: Paint, ids: readonly string[]): void {
  for (const { x, y } of books(ids)) {
    g.rect(x, y, 2, 5, 0x5a5660);
    g.rect(x, y, 1, 1, 0x9a96a4);
    g.rect(x + 1, y + 3, 1, 1, 0x9a96a4);
  }
}

/** What is used most shines, what is new has a tag that blinks. */
function drawMarked(g: Paint, { glow, fresh }: Marks, step: number): void {
  for (const { x, y } of books(glow)) {
    // The opacity swings between 0.18 and 0.38, and adding x puts neighbouring books out of step.
    g.rect(x - 1, y - 1, 4, 7, 0xf2c230, 0.28 + 0.1 * Math.sin(step / 2 + x));
    g.rect(x, y, 2, 5, 0xf2c230);
    g.rect(x, y, 2, 1, 0xfff0b0);
  }
  // Two steps on, two off: 500 ms each. Coming after the glow, the tag covers a book that has both
  // marks.
  if (step % 4 < 2)
    for (const { x, y } of books(fresh)) {
      g.rect(x, y, 2, 5, 0x6ad0e0);
      g.rect(x - 1, y - 3, 4, 2, 0xf2c230);
    }
}

function drawPlugs(g: Paint, servers: readonly Server[], step: number): void {
  const rack = OFFICE.decor.find(({ kind }) => kind === "rack");
  if (!rack) return;
  // Servers beyond the rack's slots get no plug, which also keeps RACK_SLOTS[i] in range.
  servers.slice(0, RACK_SLOTS.length).forEach(({ name, health }, i) => {
    const [x, y] = [rack.x * TILE + RACK_SLOTS[i]!.x, RACK_SLOTS[i]!.y];
    if (health === "failed") {
      g.rect(x + 1, y + 1, 4, 2, 0xd83a3a);
      g.rect(x + 7, y + 2, 1, 4, 0x8a84a8);
      if (step % 3) g.rect(x + 2, y, 2, 1, 0xff8a8a);
      return;
    }
    // Drops the leading character and reads the rest as hex, so "#ff8000" becomes 0xff8000.
    // "attention" looks the same as "ok".
    g.rect(x + 1, y + 1, 4, 2, Number.parseInt(serverColor(name).slice(1), 16));
    g.rect(x + 5, y + 1, 3, 1, 0x8a84a8);
  });
}

const STEP_MS = 250;

/** The library's state on the wall: marks on the books, and a plug for each of the first servers. */
export class WallMarks {
  private readonly dust = new LivePaint();
  private readonly marked = new LivePaint();
  private known: { marks: Marks; servers: readonly Server[]; key: string } | null = null;

  constructor(layer: { addChild: (...children: LivePaint[]) => unknown }) {
    for (const paint of [this.dust, this.marked]) paint.zIndex = 32;
    layer.addChild(this.dust, this.marked);
  }

  draw(marks: Marks, servers: readonly Server[], now: number): void {
    this.dust.redraw(marks.dusty.join(), (g) => drawDusty(g, marks.dusty));
    const step = Math.floor(now / STEP_MS);
    // Compared by identity to avoid serialising on each draw, so a change must come as a new
    // object: one made in place goes unnoticed.
    if (this.known?.marks !== marks || this.known.servers !== servers)
      this.known = { marks, servers, key: JSON.stringify([marks.glow, marks.fresh, servers]) };
    const { key } = this.known;
    const moves = marks.glow.length || marks.fresh.length || servers.some(({ health }) => health === "failed");
    this.marked.redraw(`${key}${moves ? step : ""}`, (g) => {
      drawMarked(g, marks, step);
      drawPlugs(g, servers, step);
    });
  }
}
