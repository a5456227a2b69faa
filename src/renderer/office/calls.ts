// The agent's calls of the office's own tools. Most are bookkeeping, which stands in short lines, an area each.
import type { ComponentType } from "react";
import { OFFICE_SERVER, parseMcpName } from "../../shared/mcp/tools";
import type { CardProps, ChatRow, ToolRow, ToolRun } from "../chat/row";
import { hasOwnCard, wordsFor } from "./tools";

function officeTool(name: string): string | undefined {
  const called = parseMcpName(name);
  return called?.server === OFFICE_SERVER ? called.tool : undefined;
}

/** The tool of a call that belongs into the office's lines. */
function quillmoorTool(name: string): string | undefined {
  const tool = officeTool(name);
  return tool && !hasOwnCard(tool) ? tool : undefined;
}

const runCall = (name: string) => wordsFor(officeTool(name) ?? "")?.moves === true;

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
