// The menu in which the program asks its questions.

import type { Screen } from "../../screen";
import { bare, boxBelow, inputBox, isBlank, linesOf, panel, SCROLLED } from "./screenShapes";

interface AskRow {
  n: number;
  label: string;
  /** Only where several may be ticked. */
  checked?: boolean;
}

export interface AskMenu {
  kind: "question" | "review";
  prompt: string;
  /** The number of the highlighted row; 0 when none is. */
  cursor: number;
  /** Those that are in view: a long list scrolls. */
  rows: AskRow[];
  multi: boolean;
  /** A page of ticks ends with a row of its own, without a number; it may be scrolled away. */
  done?: { highlighted: boolean };
}

const ROW = /^(\s*(❯?)\s*)(\d+)\.\s+(?:\[([ ✔])\]\s+)?(\S.*)$/;
const DONE = /^\s*❯?\s*(?:Next|Submit)$/;
const HINT = /enter to (?:select|submit|confirm)|space to toggle/i;

/** The line of the menu's tabs, or of its one title. */
function barOf(lines: readonly string[]): number {
  const tabs = lines.findLastIndex((line) => /^\s*←.*Submit.*→/.test(line));
  if (tabs >= 0) return tabs;
  const open = panel(lines);
  const rows = open
    ? open.rows.slice(
        0,
        open.rows.findIndex((row) => ROW.test(row)),
      )
    : [];
  const ask = rows.findIndex((row) => /^\s*Ask(?: · |\s{2,})\S/.test(row));
  const above = rows.slice(0, Math.max(0, ask)).join("").trim();
  // While it plans, the plan's file stands above, broken over lines.
  if (open && ask >= 0 && (above === "" || above.startsWith("Planning: "))) return open.from + ask;
  const single = lines.findLastIndex((line) => /^\s*[☐☒☑✔]\s+\S/.test(line));
  return lines.some((line, at) => at > single && /enter to select/i.test(line)) ? single : -1;
}

/** Its keys, as no other dialog names them. */
const KEYS = /^\s*(?:↑\/↓ to navigate|←\/→ to switch|enter to (?:submit|confirm) · ctrl\+g)/i;

/** The terminal is too small for it: its upper lines, with the bar, are cut off. */
function isCut(lines: readonly string[]): boolean {
  const note = lines.findLastIndex((line) => /^ ↑ \d+ more lines?\b/.test(line));
  return note > 0 && KEYS.test(lines[note + 1] ?? "") && !inputBox(lines);
}

export function parseAsk(screen: Screen): AskMenu | null {
  const lines = linesOf(screen);
  const bar = barOf(lines);
  const cut = bar < 0 && isCut(lines);
  // Many questions make a bar of several lines.
  const quoted = lines.findIndex((line, at) => at > bar && /^\s*│/.test(line));
  const from = quoted < 0 ? lines.findIndex((line, at) => at > bar && !isBlank(line)) : quoted;
  if ((bar < 0 && !cut) || from < 0 || boxBelow(lines, bar)) return null;
  const hint = lines.findLastIndex((line) => HINT.test(line));
  const page = lines.slice(from, hint > from ? hint : undefined);

  const rows: AskRow[] = [];
  let cursor = 0;
  // The description below an option may begin with a number, too.
  const column = page.find((line) => ROW.test(line))?.match(ROW)?.[1]?.length;
  for (const line of page) {
    const [, before, mark, n, tick, label] = line.match(ROW) ?? [];
    if (!label || before?.length !== column || (rows.length && Number(n) !== rows.at(-1)!.n + 1)) continue;
    rows.push({ n: Number(n), label, ...(tick === undefined ? {} : { checked: tick === "✔" }) });
    if (mark) cursor = Number(n);
  }
  if (rows.length === 0) return null;

  const review = /^\s*Review your answers/.test(page[0]!) || /^submit answers$/i.test(rows[0]!.label);
  const end = page.findIndex((line) => isBlank(line) || ROW.test(line) || SCROLLED.test(line));
  const prompt = review ? "Review your answers" : page.slice(0, end).map(bare).filter(Boolean).join(" ");
  const multi = rows.some((row) => row.checked !== undefined);
  const last = page.findLast((line) => !isBlank(line))!;
  const isNewer = cut || /^\s*Ask/.test(lines[bar]!);
  const done = multi && isNewer ? { highlighted: DONE.test(last) && last.includes("❯") } : undefined;
  return { kind: review ? "review" : "question", prompt, cursor, rows, multi, ...(done && { done }) };
}
