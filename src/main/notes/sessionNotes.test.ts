/*
 * Pins the exact Markdown that sessionNotes makes of a conversation. The first test compares a
 * whole record, the second checks that parts without content are left out and that the questions
 * are capped. The builders below give all items the same UTC time, so the start line reads alike
 * in every time zone.
 */
import { expect, test } from "vitest";
import type { ChatItem } from "../../shared/chat";
import { answerText } from "../../shared/formAnswer";
import { sessionNotes } from "./sessionNotes";

const at = Date.UTC(2026, 0, 2, 3, 4);
const said = (kind: "user" | "assistant", text: string): ChatItem => ({ kind, id: text, at, text });
/**
 * Only a call whose result matters here needs an id: the failed result finds its command by u1.
 */
const tool = (name: string, input: Record<string, unknown>, toolUseId = ""): ChatItem => ({
  kind: "tool",
  id: "t",
  at,
  toolUseId,
  name,
  input,
});

test("a conversation in short", () => {
  const items: ChatItem[] = [
    said("user", "Fix the  door\nplease"),
    said("assistant", "Looking."),
    said(
      "user",
      answerText("a", '{"action":{"name":"a","surfaceId":"s","sourceComponentId":"b","context":{"key":"k"}}}'),
    ),
    tool("Edit", { file_path: "/p/door.ts" }),
    tool("Write", { file_path: "/p/door.ts" }),
    tool("NotebookEdit", { notebook_path: "/p/a.ipynb" }),
    tool("Bash", { command: "npm test" }, "u1"),
    { kind: "tool-result", id: "r", at, toolUseId: "u1", text: "", isError: true },
    { kind: "shell", id: "s", at, command: `echo ${"x".repeat(200)}` },
    said("assistant", "\nDone.\n\n\n\nIt opens.\n"),
  ];
  // The form answer is missing under Asked, and the door file, touched twice, is listed once. The
  // long command is cut to 120 characters: 5 for echo and its space, 114 of x, and the ellipsis.
  expect(sessionNotes(items, { name: "bob", branch: "bob/door", cost: 1.234 })).toBe(`# Session notes: bob

Started 2026-01-02 03:04 · Branch \`bob/door\` · Cost $1.23

## Asked

1. Fix the door please

## Files changed

- \`/p/door.ts\`
- \`/p/a.ipynb\`

## Commands run

- \`npm test\` (failed)
- \`echo ${"x".repeat(114)}…\`

## How it ended

Done.

It opens.
`);
});

test("only what there is, and no more than can be read", () => {
  const questions = Array.from({ length: 35 }, (_, n) => said("user", `question ${n}`));
  const notes = sessionNotes(questions, { name: "ada", branch: null, cost: 0 });
  expect(notes.split("\n").slice(0, 6)).toEqual([
    "# Session notes: ada",
    "",
    "Started 2026-01-02 03:04",
    "",
    "## Asked",
    "",
  ]);
  // Counting starts at 0, so the thirtieth question is question 29. Nothing follows it, since no
  // assistant message means no closing section.
  expect(notes.endsWith("\n30. question 29\n")).toBe(true);
});
