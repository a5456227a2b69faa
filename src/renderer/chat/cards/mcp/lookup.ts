// The agent program's look for tools, which only prepares its work.

import { type McpName, parseMcpName } from "../../../../shared/mcp/tools";
import { textOf } from "../tools/readCall";

type ToolLookup =
  | { kind: "load"; tools: McpName[] }
  /** `found` is absent until the answer has come. */
  | { kind: "search"; query: string; found?: number };

export function toolLookup(input: Record<string, unknown>, result?: string): ToolLookup {
  const query = textOf(input, "query").trim();
  if (/^select:/i.test(query)) {
    const names = query.slice("select:".length).split(",");
    const tools = names.flatMap((name) => name.trim() || []);
    return { kind: "load", tools: tools.map((tool) => parseMcpName(tool) ?? { server: "", tool }) };
  }
  return {
    kind: "search",
    query: query.replace(/^\+/, ""),
    ...(result !== undefined && { found: result.split("<function>").length - 1 }),
  };
}
