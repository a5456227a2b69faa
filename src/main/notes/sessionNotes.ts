// A short record of a conversation, for the person to keep: straight from its items, no model is asked.
import { dollars } from "../../shared/amounts";
import type { ChatItem } from "../../shared/chat";
import { parseFormAnswer } from "../../shared/formAnswer";
import { clipped, oneLine } from "../../shared/words";
import { editedFile } from "../providers/editedFile";

/**
 * The two MAX limits count entries and the two LENGTH limits are given to clipped for one entry,
 * so the record stays readable however long the conversation was.
 */
const MAX_ASKED = 30;
const ASKED_LENGTH = 240;
const MAX_COMMANDS = 40;
const COMMAND_LENGTH = 120;

function changedFiles(items: readonly ChatItem[]): string[] {
  // Other items, and tool calls for which editedFile gives nothing, turn into an empty array,
  // which flatMap drops.
  const files = items.flatMap((item) => (item.kind === "tool" && editedFile(item.name, item.input)) || []);
  // A Set keeps the order of first insertion, so a file edited again later stays where it first
  // appeared.
  return [...new Set(files)];
}

function commandsRun(items: readonly ChatItem[]): string[] {
  // A result is an item of its own, apart from its call, so the ids of failed calls are gathered
  // before the commands are walked.
  const failed = new Set(items.flatMap((item) => (item.kind === "tool-result" && item.isError ? item.toolUseId : [])));
  const shown = (command: string) => `\`${clipped(oneLine(command), COMMAND_LENGTH)}\``;
  return items.flatMap((item) => {
    // A shell item is listed without a look at the failed ids, so it never carries the mark.
    if (item.kind === "shell") return shown(item.command);
    if (item.kind !== "tool" || item.name !== "Bash" || typeof item.input.command !== "string") return [];
    return shown(item.input.command) + (failed.has(item.toolUseId) ? " (failed)" : "");
  });
}

/**
 * Without lines the heading goes too. The newline in front sets a section off from whatever
 * precedes it.
 */
const section = (title: string, lines: string[]) => (lines.length ? `\n## ${title}\n\n${lines.join("\n")}\n` : "");

interface NotedAgent {
  name: string;
  branch?: string | null;
  /** In dollars. */
  cost?: number;
}

export function sessionNotes(items: readonly ChatItem[], { name, branch, cost }: NotedAgent): string {
  const began = items[0]?.at;
  // Each entry is falsy when there is nothing to tell, as with no items, a null branch or a cost
  // of 0, and is filtered out before joining.
  const about = [
    began && `Started ${new Date(began).toISOString().slice(0, 16).replace("T", " ")}`,
    branch && `Branch \`${branch}\``,
    cost && `Cost ${dollars(cost)}`,
  ];
  // The answer to a form asks for nothing, and may hold a password.
  const asked = items
    .flatMap((item) => (item.kind === "user" && !parseFormAnswer(item.text) ? oneLine(item.text) : []))
    .slice(0, MAX_ASKED);
  const last = items.findLast((item) => item.kind === "assistant");
  const record = [
    `# Session notes: ${name}`,
    "",
    about.filter(Boolean).join(" · "),
    section(
      "Asked",
      asked.map((text, at) => `${at + 1}. ${clipped(text, ASKED_LENGTH)}`),
    ),
    section(
      "Files changed",
      changedFiles(items).map((file) => `- \`${file}\``),
    ),
    section(
      "Commands run",
      commandsRun(items)
        .slice(0, MAX_COMMANDS)
        .map((command) => `- ${command}`),
    ),
    section("How it ended", last ? [last.text.trim()] : []),
  ];
  // Sections bring their own newlines and empty ones still add one in the join, so runs of blank
  // lines are folded into a single one. This also reaches into the assistant's last text. The
  // record ends in exactly one newline.
  return `${record
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trimEnd()}\n`;
}
