/*
 * Turns the rows of a conversation into one Markdown text. `toMarkdown` hands each row to `block`,
 * which picks a form by the row's kind and passes tool runs on to `callText`. Rows of a kind
 * without a form are left out.
 */
import { counted } from "../../shared/words";
import { isOffices } from "../../shared/workflows/workflowMessage";
import { copiedText } from "./parts";
import type { ChatRow, ToolRun } from "./row";

function callText({ name, input }: ToolRun): string {
  // An input that is missing leaves an empty pair of backticks, not the word "undefined".
  const given = (key: string) => `\`${input[key] ?? ""}\``;
  if (name === "Bash") return `Ran ${given("command")}`;
  if (name === "Read") return `Read ${given("file_path")}`;
  if (name === "Edit" || name === "Write" || name === "MultiEdit") return `Edited ${given("file_path")}`;
  return `Used ${name}`;
}

function block(row: ChatRow, agentName: string): string | undefined {
  switch (row.kind) {
    case "user":
      return isOffices(row.text) ? row.text : `**You:** ${copiedText(row)}`;
    case "assistant":
      return `**${agentName}:** ${row.text}`;
    case "shell": {
      const { stdout = "", stderr = "" } = row.out ?? {};
      // An empty `stderr` adds nothing, not even its line break.
      return `\`\`\`sh\n$ ${row.command}\n${stdout}${stderr && `\n${stderr}`}\n\`\`\``;
    }
    case "command":
      return `\`${`${row.name} ${row.args}`.trim()}\``;
    case "report":
      return `**Subagent report:** ${row.body}`;
    case "delegation": {
      const { calls } = row;
      const head = `Delegated to ${counted(calls.length, "subagent")}:`;
      return [head, ...calls.map((call) => `- ${call.description}`)].join("\n");
    }
    case "tool":
      return callText(row.run);
    case "note":
      return `_${row.text}_`;
    case "events":
      // The count appears from two lines up: three lines give `_text (3×)_`, one or none just
      // `_text_`.
      return row.chips
        .map(({ text, lines = [] }) => `_${text}${lines.length > 1 ? ` (${lines.length}×)` : ""}_`)
        .join("\n\n");
    default:
      return undefined;
  }
}

/** The conversation to paste elsewhere. */
export function toMarkdown(rows: readonly ChatRow[], agentName: string): string {
  // `flatMap` drops the empty array that stands in for undefined, so a skipped row leaves no extra
  // blank lines.
  return rows.flatMap((row) => block(row, agentName) ?? []).join("\n\n");
}
