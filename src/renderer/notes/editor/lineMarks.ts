// How a line of a note is drawn while it is written: as it reads, its Markdown hidden unless the cursor is in it.
import { noteLines } from "../../../shared/notes/lines";

export interface Span {
  from: number;
  to: number;
}

export type Mark = Span &
  (
    | { kind: "line"; name: string; indent?: number }
    | { kind: "style"; name: string; title?: string }
    | { kind: "hide" | "rule" | "dot" }
    | { kind: "box"; done: boolean }
    /** The buttons of an item, with what they offer. */
    | { kind: "buttons"; offers: readonly LineButton[] }
  );

export type LineButton = "task" | "subtask" | "ask";

const RULE = /^\s*(?:-{3,}|\*{3,}|_{3,})\s*$/;
const INLINE = [
  { name: "bold", form: /\*\*(.+?)\*\*/g, signs: 2 },
  { name: "italic", form: /(?<![*\p{L}\p{N}_])\*([^*]+)\*(?!\*)/gu, signs: 1 },
  { name: "code", form: /`([^`]+)`/g, signs: 1 },
  { name: "struck", form: /~~(.+?)~~/g, signs: 2 },
] as const;
const LINK = /\[([^\]]+)\]\(([^)\s]+)\)/g;

/** What can be done with an item: one that is a task already can only be talked about. */
function lineButtons({ indent, todo }: { indent: number; todo?: string }): readonly LineButton[] {
  if (todo) return ["ask"];
  return indent < 2 ? ["task", "subtask", "ask"] : ["subtask", "ask"];
}

function inlineMarks(text: string, from: number, touches: (span: Span) => boolean): Mark[] {
  const marks: Mark[] = [];
  const draw = (
    start: number,
    length: number,
    before: number,
    after: number,
    style: { name: string; title?: string },
  ) => {
    const whole = { from: from + start, to: from + start + length };
    marks.push({ kind: "style", ...whole, ...style });
    if (touches(whole)) return;
    marks.push({ kind: "hide", from: whole.from, to: whole.from + before });
    marks.push({ kind: "hide", from: whole.to - after, to: whole.to });
  };
  for (const { name, form, signs } of INLINE) {
    for (const { 0: all, index } of text.matchAll(form)) draw(index, all.length, signs, signs, { name });
  }
  for (const { 0: all, 1: words = "", 2: title, index } of text.matchAll(LINK)) {
    draw(index, all.length, 1, all.length - words.length - 1, { name: "link", title });
  }
  return marks;
}

/** `from` is where the line begins; `touches` tells whether the selection is at a place, which it never is without the focus. */
export function marksOf(text: string, from: number, touches: (span: Span) => boolean): Mark[] {
  const to = from + text.length;
  const whole = { from, to };
  const edited = touches(whole);
  const line = (name: string, indent?: number): Mark => ({ kind: "line", from, to: from, name, indent });
  if (RULE.test(text)) return edited ? [line("rule")] : [{ kind: "rule", ...whole }];

  const marks: Mark[] = [];
  /** What stands before the words, and isn't one of the forms among them. */
  let start = 0;
  const item = noteLines(text)[0]!;
  const [heading, signs = ""] = /^\s{0,3}(#{1,6})\s+/.exec(text) ?? [];
  const [quote, blanks = ""] = /^(\s*)>\s?/.exec(text) ?? [];
  if (item.kind === "heading") {
    marks.push(line(`h${Math.min(signs.length, 3)}`));
    start = heading!.length;
    if (!edited) marks.push({ kind: "hide", from, to: from + start });
  } else if (quote) {
    marks.push(line("quote"));
    start = quote.length;
    if (!edited) marks.push({ kind: "hide", from: from + blanks.length, to: from + start });
  } else if (item.kind === "item") {
    const [bullet = "", indent = "", box] = /^(\s*)[-*+](?:\s+(\[[ xX]\]))?/.exec(text) ?? [];
    marks.push(line(`item ${item.done ? "done" : ""} ${item.todo ? "linked" : ""}`, indent.length));
    start = bullet.length;
    const sign = { from: from + indent.length, to: from + start };
    marks.push(box ? { kind: "box", ...sign, done: item.done } : { kind: "dot", ...sign });
    if (item.todo) marks.push({ kind: "style", from: from + text.lastIndexOf("(todo#"), to, name: "mark" });
    if (item.title) marks.push({ kind: "buttons", from: to, to, offers: lineButtons(item) });
  }
  return [...marks, ...inlineMarks(text.slice(start), from + start, touches)];
}
