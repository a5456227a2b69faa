/*
 * Turns a hook's text into an item for the chat. The content is first joined into one text, which
 * then decides the outcome: nothing, a bare "told" item, or a note. For a note, the first line
 * gives the source, title and number of issues, and the lines that match FINDING become the
 * findings, while the whole text stays in the detail.
 */
import type { HookFinding, NoteItem, ToldItem } from "../../../../shared/chat";
import { isFileNote } from "../../../../shared/mentions";
import { isTodoReminder } from "../../../../shared/todos/requests";
import { isRulebook } from "../../rulebook";
import { isWorkflowReminder } from "../../workflowReminder";
import { type Json, textOf } from "../json";

const GIST_LENGTH = 110;
const COUNT = /\((\d+) issue\(s\)\)/;
const COUNT_AT_END = /\(\d+ issue\(s\)\)(?::\s*|\s*)$/;
const FINDING = /^-\s+(\S+)\s+\[([^\]]*)\]\s+(.*)$/;

const withoutEnd = (line: string) => line.trim().replace(/[:.]$/, "");
/**
 * The ellipsis counts too: 111 characters become 109 and the sign, which is 110 again.
 */
const cut = (line: string) => (line.length > GIST_LENGTH ? `${line.slice(0, GIST_LENGTH - 1)}…` : line);

function detailOf(content: unknown): string {
  const texts = Array.isArray(content) ? content.filter((part) => typeof part === "string") : [textOf(content) ?? ""];
  return texts.join("\n\n").trim();
}

/** The note for a text that a hook gave to the agent; nothing for those at the start of each conversation. */
export function hookNote(id: string, at: number, attachment: Json): NoteItem | ToldItem | undefined {
  const event = textOf(attachment.hookName) || textOf(attachment.hookEvent) || "";
  const detail = detailOf(attachment.content);
  if (!detail || event.startsWith("SessionStart")) return undefined;
  if (
    event.startsWith("UserPromptSubmit") &&
    [isRulebook, isWorkflowReminder, isTodoReminder, isFileNote].some((own) => own(detail))
  )
    return { kind: "told", id, at };

  // Without a bracketed opening both names fall back, so nothing is sliced off and no source is
  // shown.
  const [opening = "", source] = detail.match(/^\[([^\]]*)\]\s*/) ?? [];
  const lines = detail.slice(opening.length).split("\n");
  const first = lines[0]!;
  const count = first.match(COUNT)?.[1];
  // Undefined means that no count was given, and 0 that none were found: a 0 is kept in the hook's
  // data, but doesn't turn the note bad.
  const issues = count === undefined ? undefined : Number(count);
  const findings = lines.flatMap((line): HookFinding[] => {
    const [, ref, rule, text] = line.trim().match(FINDING) ?? [];
    return ref ? [{ ref, rule: rule!, text: text! }] : [];
  });
  return {
    kind: "note",
    id,
    at,
    text: `${source ? `${source} · ` : ""}${event} hook: ${cut(withoutEnd(first))}`,
    event: "hook",
    detail,
    detailLabel: "details",
    hook: {
      ...(source && { source }),
      event,
      title: withoutEnd(first.trimEnd().replace(COUNT_AT_END, "")),
      ...(issues !== undefined && { issues }),
      findings,
    },
    ...(issues && { tone: "bad" }),
  };
}
