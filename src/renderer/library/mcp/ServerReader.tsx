/*
 * Presents a single server in three tabs, with a header that shows its connection state whichever
 * tab is open. The tab and the actions belong to the parent, while the probe, running connections
 * and usage are read from useMcp by row id. Details combines where the entry lives, which programs
 * list it, its calls and its places; the other tabs hand over to the tools table and the entry
 * editor. A row can stand for several places, so Works judges them together and EntryOf lets the
 * person edit them one by one.
 */
import { useState } from "react";
import { grouped } from "../../../shared/amounts";
import type { ProbeResult } from "../../../shared/mcp/connection";
import type { McpServerRow, ServerSource } from "../../../shared/mcp/servers";
import { type CallCount, mcpKey } from "../../../shared/mcp/tools";
import { secondsLabel } from "../../../shared/times";
import { folderName } from "../../state/projects";
import { Labelled, Select, SmallButton, Switch, Tabs, Wrong } from "../../ui/Controls";
import { Bars } from "../usage/UsageBits";
import { switchServer, useMcp } from "./known";
import { StatusChip } from "./McpBits";
import { McpEntry } from "./McpEntry";
import { McpPlaces, placesOf } from "./McpPlaces";
import { McpToolsTable } from "./McpToolsTable";
import { ownOf, type RowState, rowState } from "./serverList";

/**
 * The parent holds the value as well, which lets it open a new or freshly saved server on a tab of
 * its choosing.
 */
export type ReaderTab = "details" | "tools" | "entry";

interface ServerReaderProps {
  row: McpServerRow;
  /** The title of its panel. */
  group: string;
  tab: ReaderTab;
  onTab(tab: ReaderTab): void;
  /**
   * Asks for a start and no more: the parent may put a confirmation first, so a click does not
   * mean that a connection has begun.
   */
  onStart(): void;
  /**
   * Takes the id of the saved entry, which the parent uses to select it after reloading.
   */
  onSaved(id: string): void;
  onRemoved(): void;
}

/** One server as a page: where it is set up, whether it connects, what it offers, and its entry. */
export function ServerReader({ row, group, tab, onTab, onStart, onSaved, onRemoved }: ServerReaderProps) {
  const { id, name, transport, fact, where } = row;
  const probe = useMcp(({ probes }) => ownOf(probes, id));
  const busy = useMcp(({ connecting }) => connecting.has(id));
  const usage = useMcp((known) => known.usage);
  // Empty unless the latest probe connected, so a failed reconnect does not leave tools on display
  // as if they were on offer.
  const tools = probe?.status === "connected" ? probe.tools : [];
  // Any earlier probe makes this "Reconnect", a failed one included.
  const connect = probe ? "Reconnect" : "Connect";
  return (
    <div className="stack item-page" role="group" aria-label={`${name} in detail`}>
      <header>
        <nav className="path faint cut" aria-label="Where it is">
          MCP servers › {group} › {name}
        </nav>
        <h3>{name}</h3>
        <small className="faint">{transport}</small>
        {where !== "office" && (
          <>
            <StatusChip probe={probe} busy={busy} />
            <span className="beside at-end">
              <SmallButton aria-label={`${connect} ${name}`} disabled={busy} onClick={onStart}>
                {connect}
              </SmallButton>
            </span>
          </>
        )}
        {fact && (
          <p>
            <code>{fact}</code>
          </p>
        )}
        {probe && probe.status !== "connected" && <Wrong>{probe.message}</Wrong>}
        {probe?.server && <p className="faint">{connectedLine(probe, probe.server)}</p>}
      </header>
      <Tabs
        eager
        label={`About ${name}`}
        value={tab}
        choices={[
          { value: "details", label: "Details" },
          { value: "tools", label: tools.length > 0 ? `Tools (${tools.length})` : "Tools" },
          { value: "entry", label: "Entry (JSON)" },
        ]}
        onChange={onTab}
      />
      <div className="stack details">
        {tab === "details" && (
          <>
            <Lives row={row} />
            <Works row={row} />
            <Calls calls={ownOf(usage.servers, mcpKey(name))} />
            <McpPlaces row={row} onRemoved={onRemoved} />
          </>
        )}
        {tab === "tools" && (
          <McpToolsTable server={name} tools={tools} usage={usage} connected={probe?.status === "connected"} />
        )}
        {tab === "entry" && <EntryOf row={row} onSaved={onSaved} onRemoved={onRemoved} />}
      </div>
    </div>
  );
}

/**
 * The name here is the one given in the probe result, which can differ from the name of the entry
 * shown in the heading.
 */
const connectedLine = ({ ms }: ProbeResult, { name, version }: { name: string; version: string }): string =>
  `${name} ${version} · connected in ${secondsLabel(ms)}`;

/**
 * An entry without a path belongs to the office and not to a file, so words stand in for the path.
 * The environment part is left out when env is empty.
 */
const Lives = ({ row: { path, project, env } }: { row: McpServerRow }) => (
  <section>
    <h4>Where it lives</h4>
    <dl className="facts mcp-facts">
      <dt>Found in</dt>
      <dd>
        {path ? <code title={path}>{path}</code> : "the office itself"}
        {project && <> · {project}</>}
      </dd>
      {env.length > 0 && (
        <>
          <dt>Environment and headers</dt>
          <dd>
            <code>{env.join(", ")}</code> <span className="tag">values are never shown</span>
          </dd>
        </>
      )}
    </dl>
  </section>
);

/**
 * States without a line here, "on" and "off", fall through to the wording chosen in Works.
 */
const ABOUT_CLAUDE: Partial<Record<RowState, string>> = {
  locked: "always on: agents reach the office through it",
  readonly: "not one of Claude Code’s own",
  ownoff: "its own file switched it off: turning it on clears that in the file",
};

const UNCOMMITTED = "agents in a worktree get it once .mcp.json is committed, from their next start";

/** Each program, and whether the server works there. */
function Works({ row }: { row: McpServerRow }) {
  const report = useMcp((known) => known.report);
  const state = rowState(row, report?.off ?? []);
  // Checks the row itself first, so its own source is right even before a report has loaded.
  // Otherwise an entry of the same name in that source is enough, because each program keeps its
  // own list and the rows have different ids.
  const listed = (where: ServerSource) =>
    row.where === where || (report?.servers.some((other) => other.where === where && other.name === row.name) ?? false);
  // Decides between a working switch and a plain label. The "ownoff" state keeps the switch, since
  // turning it on is the way to clear that setting.
  const isClaudes = state !== "locked" && state !== "readonly";
  // True only when all places are uncommitted. Of two places, one uncommitted and one not, the
  // server counts as working, as one of them already reaches the agents.
  const waits = state === "on" && placesOf(row).every(({ uncommitted }) => uncommitted);
  // A locked server is lit without being "on", because it cannot be switched and is always there.
  const lit = (state === "on" && !waits) || state === "locked";
  // The office row counts as listed in agy without a search through the report.
  const agy = row.where === "office" || listed("agy-cli");
  const ide = listed("agy-ide");
  return (
    <section>
      <h4>Where it works</h4>
      <ul className="works">
        <li className={lit ? "lit" : ""}>
          <strong className="medium">Claude Code, in the app</strong>
          <small>{ABOUT_CLAUDE[state] ?? (waits ? UNCOMMITTED : "agents the app runs, at each start")}</small>
          {isClaudes ? (
            <Switch
              label={`${row.name} for Claude agents`}
              on={state === "on"}
              onChange={(on) => void switchServer(row.name, on)}
            />
          ) : (
            <span className="text-quiet text-s state">{state === "locked" ? "locked" : "not here"}</span>
          )}
        </li>
        <li className={agy ? "lit" : ""}>
          <strong className="medium">agy CLI</strong>
          <small>{agy ? "in agy’s own list" : "not in agy’s list"}</small>
          <span className="text-quiet text-s state">{agy ? "listed" : "not here"}</span>
        </li>
        <li className={ide ? "lit" : ""}>
          <strong className="medium">agy IDE</strong>
          <small>{ide ? "in the IDE’s own list (read only)" : "not in the IDE’s list"}</small>
          <span className="text-quiet text-s state">{ide ? "listed" : "not here"}</span>
        </li>
      </ul>
      <p className="note">
        Off keeps its tools out of what Claude is offered in agents the app runs, from their next start. Agents already
        running keep it until they restart.
      </p>
    </section>
  );
}

/** A bar for each project, the largest first. */
export function Calls({ calls: { n, projects } = {} }: { calls?: Partial<CallCount> }) {
  // A server with no record arrives as undefined, and the defaults turn that into no rows and a
  // heading without a number. The n inside map is the project's count and hides the total of the
  // same name. The array is newly made, so sorting it in place leaves the shared usage data alone:
  // 2, 9 and 4 become 9, 4 and 2.
  const rows = Object.entries(projects ?? {}).map(([name, n]) => ({ name, n }));
  return (
    <section>
      <h4>Calls in 30 days{n !== undefined && ` · ${grouped(n)}`}</h4>
      <Bars rows={rows.sort((a, b) => b.n - a.n)} />
    </section>
  );
}

/** One place's entry at a time. */
function EntryOf({ row, onSaved, onRemoved }: Pick<ServerReaderProps, "row" | "onSaved" | "onRemoved">) {
  const places = placesOf(row);
  // Starts at the row's own id. McpTab keys the reader by that id, so another server begins with
  // its own choice and not with this one's.
  const [chosen, setChosen] = useState(row.id);
  // Falls back to the row when the chosen place is gone, for example after it was removed. The
  // editor below is keyed by the place id, so switching places mounts it anew and text typed for
  // one file cannot carry over into another.
  const place = places.find(({ id }) => id === chosen) ?? row;
  return (
    <>
      {places.length > 1 && (
        <Labelled label="Place to edit">
          <Select
            value={place.id}
            choices={places.map(({ id, path, project }) => ({
              value: id,
              label: `${project ? folderName(project) : "Everywhere"} · ${path}`,
            }))}
            onChange={setChosen}
          />
        </Labelled>
      )}
      <McpEntry key={place.id} server={place} onSaved={onSaved} onRemoved={onRemoved} />
    </>
  );
}
