// The agent's calls of the office's own tools. Most are bookkeeping, which stands in short lines, an area each.
import type { ComponentType } from "react";
import { OFFICE_SERVER, parseMcpName } from "../../shared/mcp/tools";
import type { CardProps, ChatRow, ToolRow, ToolRun } from "../chat/row";

/** The agent's dealings with others have cards of their own. */
const OWN_CARD = new Set([
  "send_message",
  "broadcast_message",
  "list_agents",
  "spawn_subagent",
  "await_subagents",
  "stop_subagent",
]);
/** What moves a task along its workflow shows above the chat. */
const RUN_TOOLS = new Set(["task_begin", "task_done", "step_done", "plan_submit"]);
const WORKFLOW_CALLS = new Set(["step_reopen", "skip_steps", "task_end"]);

function officeTool(name: string): string | undefined {
  const called = parseMcpName(name);
  return called?.server === OFFICE_SERVER ? called.tool : undefined;
}

/** The tool of a call that belongs into the office's lines. */
export function quillmoorTool(name: string): string | undefined {
  const tool = officeTool(name);
  return tool && !OWN_CARD.has(tool) ? tool : undefined;
}

const runCall = (name: string) => RUN_TOOLS.has(officeTool(name) ?? "");

/** The tool of a call that stands in a row of the office. */
export const toolOf = ({ name }: ToolRun): string => officeTool(name) ?? name;

/** Folds each run of office calls into one row. What only moves a task along is left out, unless it failed. */
export function groupOffice(rows: readonly ChatRow[], Card: ComponentType<CardProps>): ChatRow[] {
  const out: ChatRow[] = [];
  let calls: ToolRow[] = [];
  const close = () => {
    if (calls.length) out.push({ kind: "card", id: calls[0]!.id, calls, Card });
    calls = [];
  };
  for (const row of rows) {
    if (row.kind === "tool" && runCall(row.run.name) && !row.run.result?.isError) continue;
    if (row.kind === "tool" && quillmoorTool(row.run.name)) calls.push(row);
    else {
      close();
      out.push(row);
    }
  }
  close();
  return out;
}

export type Area = "Workflow" | "Todos" | "Library" | "Notes" | "Appearance" | "Other";

export function areaOf(tool: string): Area {
  if (tool.startsWith("library_")) return "Library";
  if (tool.startsWith("todo_")) return "Todos";
  if (tool === "remember" || tool === "recall") return "Notes";
  if (RUN_TOOLS.has(tool) || WORKFLOW_CALLS.has(tool) || tool.startsWith("workflow_")) return "Workflow";
  return /^(?:chat_mod|app_ui)_/.test(tool) ? "Appearance" : "Other";
}
