/*
 * Draws a lookup of tools as one line in one of two forms: the tools being loaded, as coloured
 * chips, or the words searched for with the number found. `toolLookup` chooses the form from the
 * call's input and the text of its result. `state` affects just the line's class and whether it
 * says "Loading" or "Loaded".
 */
import { type CSSProperties, useMemo } from "react";
import type { McpName } from "../../../../shared/mcp/tools";
import { counted } from "../../../../shared/words";
import type { ToolRun } from "../../row";
import type { CallState } from "../tools/readCall";
import { toolLookup } from "./lookup";
import { serverColor, serverName } from "./mcpNames";
import "./mcp.css";

/**
 * Most chips in a line: 11 tools give 8 chips and "+3 more".
 */
const SHOWN = 8;

/**
 * The count covers all tools, also those without a chip. A chip drops a leading `browser_`, so
 * `browser_click` reads `click`, and has no server name when that is empty.
 */
function Loaded({ tools, running }: { tools: McpName[]; running: boolean }) {
  return (
    <>
      <span>
        {running ? "Loading" : "Loaded"} {counted(tools.length, "tool")}
      </span>
      {tools.slice(0, SHOWN).map(({ server, tool }) => (
        <span
          key={`${server} ${tool}`}
          className="mcp-chip"
          style={{ "--server": serverColor(server) } as CSSProperties}
        >
          {server && <b>{serverName(server)}</b>} {tool.replace(/^browser_/, "")}
        </span>
      ))}
      {tools.length > SHOWN && <span className="tc-quiet">+{tools.length - SHOWN} more</span>}
    </>
  );
}

/** The agent's program looked for tools: one quiet line. */
export function ToolLookupLine({ run, state }: { run: ToolRun; state: CallState }) {
  const { id, input, result } = run;
  // Works without a result as well. As long as `found` is undefined no number is shown, but a 0
  // is.
  const lookup = useMemo(() => toolLookup(input, result?.text), [input, result]);
  return (
    <div className={`across tc mcp-lookup ${state}`} data-row={id}>
      <span className="dot" aria-hidden="true" />
      {lookup.kind === "load" ? (
        <Loaded tools={lookup.tools} running={state === "running"} />
      ) : (
        <span>
          Looked for tools matching <b>“{lookup.query}”</b>
          {lookup.found !== undefined && <span className="tc-quiet"> {lookup.found} found</span>}
        </span>
      )}
    </div>
  );
}
