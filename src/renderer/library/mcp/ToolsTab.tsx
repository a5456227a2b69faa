/*
 * Shows the tools of agents in a searchable list, beside a reader for the one that is picked. The
 * store gives the servers, probes, rules and call counts; `foundTools` and `toolGroups` make
 * panels of them, which the search text and the chosen view then cut down. Only the key of the
 * picked tool is kept as state, and its row is looked up on each render, so list and reader show
 * the same rule and count. A new rule goes through `setRule`, which changes the store once the
 * call to the main process has succeeded.
 */
import { useDeferredValue, useEffect, useMemo, useState } from "react";
import { grouped } from "../../../shared/amounts";
import type { Policy } from "../../../shared/mcp/tools";
import { SearchField, Wrong } from "../../ui/Controls";
import { IconButton } from "../../ui/Icons";
import { List, ListGroup, Row } from "../../ui/List";
import { skillView } from "../usage/libraryUsage";
import { followMcp, load, setRule, useMcp } from "./known";
import { Policy3 } from "./McpBits";
import { ToolWords } from "./McpToolsTable";
import { Calls } from "./ServerReader";
import { ownOf } from "./serverList";
import { foundTools, type ToolRow, toolGroups } from "./toolList";
import { type UseView, UseViews } from "./UseViews";

/**
 * Keyed by the owner type, so a new provider id doesn't compile until it has a colour here.
 */
const OWNER_COLOUR: Record<ToolRow["owner"], string> = { claude: "#6ad0e0", agy: "#e07aa8", mcp: "#5f9e5f" };
/**
 * One shared object: a fresh `{}` on each render would have both `toolGroups` memos work again
 * every time while there is no report.
 */
const NO_RULES: Readonly<Record<string, Policy>> = {};

function ruleSentence(count: number): string {
  if (count === 0) return "No rule set: every tool follows the agent’s permission mode.";
  return `${count} ${count === 1 ? "tool has" : "tools have"} a rule.`;
}

/** What agents may do with each tool. */
export function ToolsTab() {
  const { report, probes, usage, fail } = useMcp();
  const [find, setFind] = useState("");
  const [chosen, setChosen] = useState<UseView>();
  const [open, setOpen] = useState<string>();
  // The rows follow this later copy of the text, so the field keeps up with typing while the
  // panels are filtered.
  const query = useDeferredValue(find);
  useEffect(followMcp, []);

  const policy = report?.policy ?? NO_RULES;
  const found = useMemo(() => foundTools({ servers: report?.servers ?? [], probes }), [report, probes]);
  // Built without the search text: the counts on the view buttons and `used` stay the same while
  // someone types.
  const all = useMemo(() => toolGroups(policy, usage, "", found), [policy, usage, found]);
  const groups = useMemo(() => toolGroups(policy, usage, query, found), [policy, usage, query, found]);
  const rows = all.flatMap((group) => group.rows);
  const used = rows.filter(({ n }) => n > 0).length;
  // `chosen` is undefined until a button is pressed, so the view in force is settled here from it,
  // the search text and the number of called tools.
  const view = skillView<UseView>(chosen, query, used);
  // `>` binds tighter than `===`, so this compares two booleans. A tool with 0 calls gives false:
  // it is kept under "rest" (false === false) and dropped under "use" (false === true). Panels
  // left without rows go too, or their headings would stand alone.
  const kept = groups
    .map((group) => ({ ...group, rows: group.rows.filter(({ n }) => view === "all" || n > 0 === (view === "use")) }))
    .filter((group) => group.rows.length > 0);
  // Looked up in `groups` and not in `kept`: changing the view leaves the reader open on its tool.
  // A search that hides the tool empties the reader, but `open` keeps the key, so it comes back
  // when the search is cleared.
  const opened = groups.flatMap((group) => group.rows).find(({ key }) => key === open);
  // Counts the rules themselves, not rows that have one: a rule for a server's tool that is
  // neither listed by a connection nor called counts here without having a row.
  const rules = ruleSentence(Object.keys(policy).length);

  return (
    <>
      <div className="room-side shelf mcp-side">
        <div className="across shelf-bar" role="group" aria-label="Tools">
          <SearchField label="Find a tool" value={find} onChange={setFind} />
          <IconButton icon="reload" label="Refresh" onClick={() => void load()} />
        </div>
        <UseViews
          view={view}
          counts={{ use: used, rest: rows.length - used, all: rows.length }}
          tip={`${rules} The number on a row is its calls in 30 days.`}
          onChange={(next) => {
            // The search is cleared along with it, so the list comes to show as many rows as the
            // pressed button counts.
            setChosen(next);
            setFind("");
          }}
        />
        <Wrong>{fail}</Wrong>
        {kept.length === 0 ? (
          <p className="shelf-hint">Nothing matches.</p>
        ) : (
          <List label="Tools">
            {kept.map(({ key, title, path, rows }) => (
              <ListGroup key={key} title={title} about={path} count={rows.length}>
                {rows.map((tool) => (
                  <div key={tool.key} className="with-control">
                    <Row
                      aria-label={`Open ${tool.name}`}
                      name={tool.name}
                      about={tool.fact}
                      open={tool.key === open}
                      onOpen={() => setOpen(tool.key)}
                      mark={<span className="centred spine" style={{ background: OWNER_COLOUR[tool.owner] }} />}
                      end={<span className="num times">{tool.n ? grouped(tool.n) : "–"}</span>}
                    />
                    <Rule tool={tool} />
                  </div>
                ))}
              </ListGroup>
            ))}
          </List>
        )}
      </div>
      <div className="stack room-main reader">
        {opened ? (
          <ToolReader key={opened.key} tool={opened} />
        ) : (
          <p className="reader-hint">Pick a tool to see what the app does when an agent calls it. {rules}</p>
        )}
      </div>
    </>
  );
}

/** agy asks before its own tools, and hears only a no. */
const ONLY_NO: readonly Policy[] = ["deny"];

/**
 * Used in the list and in the reader, and holds nothing itself. The change isn't awaited: if it
 * fails, `setRule` leaves the store's rule as it was and the sentence shows over the list.
 */
const Rule = ({ tool: { key, name, owner, policy } }: { tool: ToolRow }) => (
  <Policy3
    policy={policy}
    label={`${name} for the agents the app runs`}
    allowed={owner === "agy" ? ONLY_NO : undefined}
    onChange={(next) => void setRule(key, next)}
  />
);

/**
 * The parent gives it the tool's key as React key, so picking another tool mounts it anew and
 * nothing inside carries over from the last one.
 */
function ToolReader({ tool }: { tool: ToolRow }) {
  const { key, name, fact, group, owner, found } = tool;
  // A row carries only the number of calls, so the full count is fetched here by the same key. It
  // is undefined for a tool that has no calls on record.
  const calls = useMcp(({ usage }) => ownOf(usage.tools, key));
  const ofAgy = "agy decides: the app can only say no to its tools";
  return (
    <div className="stack item-page" role="group" aria-label={`${name} in detail`}>
      <header>
        <nav className="path faint cut" aria-label="Where it is">
          Tools › {group} › {name}
        </nav>
        <h3>{name}</h3>
        <span className="tag">{owner === "mcp" ? "MCP tool" : "built in"}</span>
        <p>{fact}</p>
      </header>
      <div className="stack details">
        {found && (
          <section>
            <h4>What the server says it is</h4>
            <ToolWords tool={found} subject="It" />
          </section>
        )}
        <section>
          <h4>What the app does when an agent calls it</h4>
          <Rule tool={tool} />
          <dl className="facts legend">
            <dt>Allow</dt>
            <dd>{owner === "agy" ? ofAgy : "the agent runs it without asking"}</dd>
            <dt>Ask</dt>
            <dd>{owner === "agy" ? ofAgy : "the permission band appears in the chat"}</dd>
            <dt>Deny</dt>
            <dd>the agent is told no and carries on</dd>
            <dt>No rule</dt>
            <dd>the agent’s own permission mode decides, as it did before</dd>
          </dl>
        </section>
        <Calls calls={calls} />
        <p className="note">
          A rule applies to agents the app runs, from their next start. Your own settings files are not changed.
        </p>
      </div>
    </div>
  );
}
