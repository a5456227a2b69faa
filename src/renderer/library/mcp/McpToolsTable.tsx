/*
 * Lists the tools of one server with their effect and call count, and opens one of them in detail
 * below the table. Before a connection there is no list to show, so it falls back to tool names
 * found in the recorded calls. Both paths rely on the same key prefix to match a server's tools
 * with the usage report. ToolWords is exported on its own so that another page can describe a tool
 * in the same words.
 */
import { useState } from "react";
import { grouped } from "../../../shared/amounts";
import type { ServerTool } from "../../../shared/mcp/connection";
import { mcpKey, type ToolUsageReport } from "../../../shared/mcp/tools";
import { Bars } from "../usage/UsageBits";
import { ownOf } from "./serverList";
import { ranked } from "./toolList";

interface McpToolsTableProps {
  server: string;
  tools: readonly ServerTool[];
  usage: ToolUsageReport;
  connected: boolean;
}

/** What a server offers, as it said when it was last connected. */
export function McpToolsTable({ server, tools, usage, connected }: McpToolsTableProps) {
  const [open, setOpen] = useState<string>();
  // Recorded calls are keyed by server and tool together. Where mcpKey gives "files", the prefix
  // is "mcp__files__", 12 characters long, and the key "mcp__files__read" is cut to "read" for
  // display.
  const prefix = `mcp__${mcpKey(server)}__`;
  // Both conditions matter: a connected server with no tools goes on to the table, which says that
  // it lists none, rather than asking for a connection that already exists.
  if (!connected && tools.length === 0) {
    const seen = ranked(usage.tools).filter(([key]) => key.startsWith(prefix));
    return (
      <section>
        <h4>Tools</h4>
        <p className="faint">
          Press Connect to start this server and read the tools it offers, with their descriptions. Nothing is started
          until you do.
        </p>
        {seen.length > 0 && (
          <>
            <h4 className="seen">Seen in use</h4>
            <Bars rows={seen.map(([key, { n }]) => ({ name: key.slice(prefix.length), n, hint: key }))} />
          </>
        )}
      </section>
    );
  }
  // Looked up by name on each render, so if a later connection no longer offers the tool, the
  // detail box simply goes away.
  const opened = tools.find(({ name }) => name === open);
  return (
    <section>
      <table className="data mcp-tools" aria-label={`Tools of ${server}`}>
        <tbody>
          {tools.length === 0 && (
            <tr className="lifts">
              <td>
                <i>This server lists no tools.</i>
              </td>
            </tr>
          )}
          {tools.map((tool) => {
            const { name, description } = tool;
            // The tool name goes through mcpKey as well, to match how the key is built. A tool
            // without a record leaves the cell empty, while a recorded 0 would be printed.
            const calls = ownOf(usage.tools, prefix + mcpKey(name))?.n;
            return (
              <tr className="lifts" key={name} aria-selected={name === open} onClick={() => setOpen(name)}>
                <th scope="row">
                  <button type="button" aria-label={`Show ${name}`} aria-pressed={name === open}>
                    {name}
                  </button>
                </th>
                <td className="about cut">{description || <i>no description</i>}</td>
                <td>{effectOf(tool) && <span className="tag">{effectOf(tool)}</span>}</td>
                <td className="num">{calls !== undefined && grouped(calls)}</td>
              </tr>
            );
          })}
        </tbody>
      </table>
      {opened && (
        <div className="stack box tool-detail" role="group" aria-label={`${opened.name} in detail`}>
          <strong>{opened.name}</strong>
          <ToolWords tool={opened} subject="The server" />
        </div>
      )}
    </section>
  );
}

/**
 * Destructive is tested first, so a tool that claims both shows "writes". With neither hint there
 * is no tag, because silence does not mean that it only reads.
 */
function effectOf({ destructive, readOnly }: ServerTool): string | undefined {
  if (destructive) return "writes";
  return readOnly ? "read" : undefined;
}

/**
 * The subject does more than begin the sentence: "No parameters." is written only for "The
 * server", and "It" leaves that line out.
 */
interface ToolWordsProps {
  tool: ServerTool;
  /** Who says it: a page that names the server has a shorter word. */
  subject: "The server" | "It";
}

/** All that a server says of a tool. */
export function ToolWords({ tool: { description, params, destructive, readOnly }, subject }: ToolWordsProps) {
  // Same precedence as effectOf, so the tag in the table and this sentence agree. The wording
  // reports the server's claim and does not vouch for it.
  const effect = destructive
    ? "says it changes things."
    : readOnly
      ? "says it only reads."
      : "gives no hint about whether it changes things.";
  return (
    <>
      <p className="as-written">{description || "No description."}</p>
      {params.length > 0 ? (
        <p className="wraps params">
          {params.map(({ name, type, required }) => (
            <span key={name} className="tag">
              {name}
              {required && "*"} <i>{type}</i>
            </span>
          ))}
        </p>
      ) : (
        subject === "The server" && <p className="faint">No parameters.</p>
      )}
      <p className="faint">
        {subject} {effect} * is required.
      </p>
    </>
  );
}
