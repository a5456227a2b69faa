import { textWidth } from "../../pixel/font";
import { INK } from "../../pixel/palette";
import { TILE, type TileMap } from "../layout";
import { ellipse, type Paint, write, writeCentred } from "../paint";

const FACE = 0x1c2848;
const FACE_LIT = 0x34467a;
const AMBER = 0xf2c230;
const GROUND_Y = -4;
const MAX_NAME = 6;
const MAX_ROWS = 4;
const MAX_BILLBOARD = 22;
const SCOREBOARD = { x: 150, w: 110 };
/** As far east as the scoreboard may move out of the billboard's way. */
const SCOREBOARD_EAST = 196;
const GAP = 6;
/** Clear of the outer wall, which may lie outside the view. */
const BILLBOARD_X = 18;

export interface ScoreRow {
  name: string;
  lines: number;
  pct: number;
}

export interface Identity {
  text: string;
  /** The project's login is signed out. */
  out: boolean;
}

/** Who changed the most lines. */
export function scoreboardRows(agents: readonly { name: string; lines: number }[]): ScoreRow[] {
  const ranked = agents
    .filter(({ lines }) => lines > 0)
    .sort((a, b) => b.lines - a.lines || a.name.localeCompare(b.name))
    .slice(0, MAX_ROWS);
  return ranked.map(({ name, lines }) => ({
    name: name.slice(0, MAX_NAME).toUpperCase(),
    lines,
    pct: Math.round((lines * 100) / ranked[0]!.lines),
  }));
}

function post(g: Paint, x: number, from: number, w: number): void {
  g.rect(x - 1, from, w + 2, GROUND_Y - from, INK);
  g.rect(x, from, w, GROUND_Y - from, 0x6c5444);
}

/** As much of a name as has room before its bar: some letters are wider than others. */
function besideBar(name: string): string {
  let shown = name;
  while (textWidth(shown) > 23) shown = shown.slice(0, -1);
  return shown;
}

export function paintScoreboard(g: Paint, rows: readonly ScoreRow[], x = SCOREBOARD.x): void {
  if (!rows.length) return;
  const { w } = SCOREBOARD;
  const [top, tall] = [-62, 15 + 8 * rows.length];
  ellipse(g, x + 55, GROUND_Y, 58, 3, 0x000000, 0.28);
  post(g, x + 10, top + tall, 3);
  post(g, x + 97, top + tall, 3);
  g.rect(x, top, w, tall, INK);
  g.rect(x + 1, top + 1, w - 2, tall - 2, FACE);
  g.rect(x + 1, top + 1, w - 2, 1, FACE_LIT);
  write(g, "lines today", x + 6, -57, AMBER);
  rows.forEach(({ name, lines, pct }, i) => {
    const y = -49 + 8 * i;
    write(g, besideBar(name), x + 6, y, 0xc8ccd8);
    const count = String(lines);
    const end = x + 104 - textWidth(count);
    const track = Math.min(48, end - 3 - (x + 32));
    g.rect(x + 32, y, track, 4, 0x101830);
    g.rect(x + 32, y, Math.min(track, Math.max(1, Math.round((48 * pct) / 100))), 4, 0x58a868);
    write(g, count, end, y, 0x9ce0a8);
  });
}

/** A line cut, with a full stop, to what the board can be wide: it leaves the scoreboard its place. */
function fitted(text: string, scale: number): string {
  const room = SCOREBOARD_EAST - GAP - BILLBOARD_X - 16;
  let shown = text;
  for (let kept = text.length - 1; textWidth(shown) * scale > room; kept--) shown = `${text.slice(0, kept)}.`;
  return shown;
}

/** Paints the project's board; answers where the scoreboard beside it stands. */
export function paintBillboard(g: Paint, name: string | null, identity?: Identity): number {
  if (!name) return SCOREBOARD.x;
  const title = fitted(name.length > MAX_BILLBOARD ? `${name.slice(0, MAX_BILLBOARD - 1)}.` : name, 2);
  const line = identity && fitted(identity.text, 1);
  const caption = "now working in";
  const widest = Math.max(textWidth(title) * 2, textWidth(caption), line ? textWidth(line) : 0);
  const [x, y, w, h] = [BILLBOARD_X, -50, widest + 16, identity ? 40 : 30];
  const middle = x + w / 2;
  ellipse(g, middle, GROUND_Y, w / 2 + 4, 4, 0x000000, 0.28);
  post(g, x + 8, y + h, 3);
  post(g, x + w - 11, y + h, 3);
  g.rect(x - 1, y - 1, w + 2, h + 2, INK);
  g.rect(x, y, w, h, FACE);
  g.rect(x, y, w, 1, FACE_LIT);
  writeCentred(g, caption, middle, -44, 0xa4b0d0);
  writeCentred(g, title, middle, -36, AMBER, 2);
  if (identity && line) writeCentred(g, line, middle, -22, identity.out ? AMBER : 0x9ce0a8);
  for (const share of [0.25, 0.75]) {
    const lx = Math.round(x + w * share);
    g.rect(lx - 2, y - 4, 5, 3, INK);
    g.rect(lx, y - 2, 1, 1, 0xffe27a);
  }
  return Math.min(SCOREBOARD_EAST, Math.max(SCOREBOARD.x, x + w + GAP));
}

/** Stands on the pavement while nobody works here. */
export function drawHiringSign(g: Paint, map: TileMap): void {
  const entrance = map.spots("E")[0];
  const x = (entrance ? entrance.x * TILE : (map.w * TILE) / 2) - 68;
  const y = 276;
  ellipse(g, x + 28, y + 27, 30, 3, 0x000000, 0.3);
  for (const leg of [6, 46]) g.rect(x + leg, y + 20, 4, 8, INK);
  g.rect(x, y, 56, 22, INK);
  g.rect(x + 1, y + 1, 54, 20, 0xf6ecd0);
  g.rect(x + 1, y + 1, 54, 4, 0xd04848);
  writeCentred(g, "we are", x + 28, y + 7, INK);
  writeCentred(g, "hiring", x + 28, y + 14, 0x9a2c34);
  for (const bulb of [2, 51]) {
    g.rect(x + bulb - 1, y - 4, 5, 4, INK);
    g.rect(x + bulb, y - 3, 3, 3, 0xffe27a);
  }
}
