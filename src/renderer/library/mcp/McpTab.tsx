/*
 * Lays out the list of servers on one side and the opened server, or the form for a new one, on
 * the other. McpTab owns what is open, which tab is shown and which usage view was chosen; the
 * report, probes, calls and running connections come from the shared useMcp state. Side filters
 * the grouped rows and hands clicks back up by row id. Connecting goes through start, which puts a
 * confirmation in between for rows that need one, and saving or removing an entry goes through
 * reopen, which reloads before it changes the selection.
 */
import { useDeferredValue, useEffect, useMemo, useState } from "react";
import { errText } from "../../../bridge/errors";
import { grouped } from "../../../shared/amounts";
import type { EntryDescription } from "../../../shared/mcp/connection";
import { type McpServerRow, needsConfirm } from "../../../shared/mcp/servers";
import { QuietButton, SearchField, SmallMainButton, Switch, Wrong } from "../../ui/Controls";
import { IconButton } from "../../ui/Icons";
import { List, ListGroup, Row } from "../../ui/List";
import { qm } from "../../ui/qm";
import { skillView } from "../usage/libraryUsage";
import { connect, followMcp, load, switchServer, useMcp } from "./known";
import { ConfirmRun, StatusChip } from "./McpBits";
import { McpEntry } from "./McpEntry";
import { type ReaderTab, ServerReader } from "./ServerReader";
import { callsOf, groupServers, ownOf, PLACE_COLOUR, rowState, type ServerPanel } from "./serverList";
import { type UseView, UseViews } from "./UseViews";

/**
 * Shares the open state with the row ids, so no server may have this as its id.
 */
const NEW = "new";

/** All MCP servers that the agents' programs are set up with, and the one that is read or written. */
export function McpTab() {
  const report = useMcp((known) => known.report);
  // Holds a row id, NEW, or undefined for nothing picked. It is also the key of the reader pane,
  // so a change mounts that pane afresh and drops the local state inside it.
  const [open, setOpen] = useState<string>();
  const [tab, setTab] = useState<ReaderTab>("details");
  const [chosen, setChosen] = useState<UseView>();
  // The row and its description stay together, so the digest sent on Run belongs to the text that
  // was on screen.
  const [asked, setAsked] = useState<{ row: McpServerRow; about: EntryDescription }>();
  // Handed over directly, so whatever followMcp returns is what React takes as the cleanup on
  // unmount.
  useEffect(followMcp, []);

  const panels = useMemo(() => groupServers(report?.servers ?? []), [report]);
  const panel = panels.find(({ rows }) => rows.some(({ id }) => id === open));
  // Looks among the grouped rows first, then in the plain list of the report, so an id that no
  // panel row carries can still be opened. Such a row has no panel, and its group title falls back
  // to "".
  const row = panel?.rows.find(({ id }) => id === open) ?? report?.servers.find(({ id }) => id === open);

  /** What comes with a project starts only once the person has read what would run. */
  const start = async (row: McpServerRow) => {
    // Rows that need no confirmation connect at once and without a digest. For the others this
    // only fetches the description and fills asked; the connection itself waits for onRun.
    if (!needsConfirm(row)) return connect(row.id);
    try {
      setAsked({ row, about: await qm.library.mcpDescribe({ id: row.id }) });
    } catch (error) {
      // Goes into the shared fail field, which Side displays. Nothing has been started at this
      // point.
      useMcp.setState({ fail: errText(error) });
    }
  };
  // Used after a save with the new id, and after a removal with none, which clears the selection
  // and brings back the hint.
  const reopen = async (id?: string) => {
    // The reload has to finish first, because the row is looked up in the report and a freshly
    // saved id may not be in the old one. Meanwhile open keeps the value from when this function
    // was made: if "a" was open and the person has moved to "b", now is "b", differs from "a", and
    // stays.
    await load();
    // Who has gone on to another one stays there.
    setOpen((now) => (now === open ? id : now));
  };
  return (
    <>
      <Side
        panels={panels}
        open={open}
        chosen={chosen}
        onChoose={setChosen}
        onOpen={(id) => {
          // Every pick from the list begins on the details tab, whatever tab the previous server
          // was left on.
          setOpen(id);
          setTab("details");
        }}
        onAdd={() => {
          setOpen(NEW);
          setTab("entry");
        }}
      >
        {asked && (
          <ConfirmRun
            key={asked.about.digest}
            name={asked.row.name}
            file={asked.row.path}
            about={asked.about}
            onRun={() => {
              // Closes the question before connecting. The asked read on the next line is still
              // the one from this render, so clearing the state does not lose the row or the
              // digest.
              setAsked(undefined);
              void connect(asked.row.id, asked.about.digest);
            }}
            onCancel={() => setAsked(undefined)}
          />
        )}
      </Side>
      <div key={open} className="stack room-main reader">
        {open === NEW ? (
          <div className="stack item-page">
            <header>
              <h3>New server</h3>
              <p>Write its entry, test it, then save it into the file.</p>
            </header>
            <div className="stack details">
              <McpEntry
                onSaved={(id) => {
                  // Sets the tab ahead of the reload, so the saved server appears on its details
                  // once reopen has switched to it.
                  setTab("details");
                  // Nobody has called it yet, and it is looked for in the list.
                  setChosen("all");
                  void reopen(id);
                }}
                onRemoved={() => {}}
              />
            </div>
          </div>
        ) : row ? (
          <ServerReader
            key={row.id}
            row={row}
            group={panel?.title ?? ""}
            tab={tab}
            onTab={setTab}
            onStart={() => void start(row)}
            onSaved={(id) => void reopen(id)}
            onRemoved={() => void reopen()}
          />
        ) : (
          <p className="reader-hint">
            Pick a server to see where it lives, whether it connects, and the tools it offers.
          </p>
        )}
      </div>
    </>
  );
}

interface SideProps {
  panels: readonly ServerPanel[];
  open?: string;
  chosen?: UseView;
  onChoose(view: UseView): void;
  onOpen(id: string): void;
  onAdd(): void;
  children: React.ReactNode;
}

function Side({ panels, open, chosen, onChoose, onOpen, onAdd, children }: SideProps) {
  const { report, usage, probes, connecting, fail } = useMcp();
  const [find, setFind] = useState("");
  // The deferred value lets typing stay responsive while the list catches up. Trimming means a
  // search of spaces alone counts as no search.
  const query = useDeferredValue(find).trim().toLowerCase();
  const off = report?.off ?? [];

  const rows = panels.flatMap((panel) => panel.rows);
  // Keeps undefined apart from 0: the filters below treat 0 as not called and undefined as no
  // count to judge by.
  const calls = new Map(rows.map((row) => [row.id, callsOf(row, usage)]));
  const count = (fits: (row: McpServerRow) => boolean) => rows.filter(fits).length;
  // The two need not add up to all rows. Counts of 3, 0, 7 and undefined give 2 used and 1 in
  // rest, with 4 in all; the undefined one appears under "all" alone.
  const [used, rest] = [count(({ id }) => (calls.get(id) ?? 0) > 0), count(({ id }) => calls.get(id) === 0)];
  const view = skillView<UseView>(chosen, query, used);
  // A search filters the ungrouped servers and groups the hits anew, so a match is found on any
  // listed entry and not just on the row that heads a group. Name and fact are joined by a space
  // and compared in lower case.
  const shown = useMemo(() => {
    const found = report?.servers.filter(({ name, fact }) => `${name} ${fact}`.toLowerCase().includes(query)) ?? [];
    return query ? groupServers(found) : panels;
  }, [report, panels, query]);
  // Applies the usage view on top of the search, then drops panels left without rows so that no
  // bare heading remains.
  const kept = shown
    .map((panel) => ({
      ...panel,
      rows: panel.rows.filter(({ id }) => {
        const n = calls.get(id);
        return view === "all" || (view === "use" ? (n ?? 0) > 0 : n === 0);
      }),
    }))
    .filter((panel) => panel.rows.length > 0);

  const connectAll = () => {
    // Leaves out rows that need confirmation, since those must first show what they would run, as
    // well as the office itself and rows already connecting.
    const own = rows.filter((row) => row.where !== "office" && !needsConfirm(row) && !connecting.has(row.id));
    // Not awaited, so the connections start side by side and one slow server does not hold up the
    // next.
    for (const { id } of own) void connect(id);
  };
  const states = rows.map((row) => rowState(row, off));
  const statuses = Object.values(probes).map(({ status }) => status);
  const connected = statuses.filter((status) => status === "connected").length;
  // A timeout counts as a failure: probes of connected, failed and timeout make 1 connected and 2
  // failed.
  const failed = statuses.filter((status) => status === "failed" || status === "timeout").length;
  const switchable = states.filter((state) => state === "on" || state === "off").length;
  // Parts that come out false are filtered before joining, so zero failures leave no gap or stray
  // text in the tip.
  const tip = [
    `${states.filter((state) => state === "on").length} on for Claude agents of ${switchable} you can switch`,
    connected + failed > 0 && `· ${connected} connected`,
    failed > 0 && `· ${failed} failed`,
    "· the number on a row is its calls in 30 days",
  ];

  return (
    <div className="room-side shelf mcp-side">
      <div className="across shelf-bar" role="group" aria-label="MCP servers">
        <SearchField label="Find a server" value={find} onChange={setFind} />
        <IconButton icon="reload" label="Refresh" onClick={() => void load()} />
        <QuietButton
          disabled={connecting.size > 0 || !report}
          data-hint="Start each server in your own files and read what it answers; a project's .mcp.json is asked about one at a time"
          onClick={connectAll}
        >
          Connect all
        </QuietButton>
        <SmallMainButton onClick={onAdd}>Add server…</SmallMainButton>
      </div>
      {report && (
        <UseViews
          view={view}
          counts={{ use: used, rest, all: rows.length }}
          tip={tip.filter(Boolean).join(" ")}
          onChange={(next) => {
            // Choosing a view also empties the search, so the picked view is seen in full and not
            // narrowed by an old query.
            onChoose(next);
            setFind("");
          }}
        />
      )}
      <Wrong>{fail}</Wrong>
      {children}
      {report && kept.length === 0 ? (
        <p className="shelf-hint">Nothing matches.</p>
      ) : (
        <List label="MCP servers">
          {kept.map((panel) => (
            <ListGroup
              key={panel.key}
              title={panel.title}
              about={panel.path}
              hint={panel.path}
              count={panel.rows.length}
            >
              {panel.rows.map((row) => (
                <ServerRow key={row.id} row={row} open={row.id === open} onOpen={onOpen} />
              ))}
            </ListGroup>
          ))}
        </List>
      )}
    </div>
  );
}

/**
 * One line in the list, reading its own state, probe and calls from useMcp by id. The switch works
 * by name instead, so it is not tied to the one place this row came from. Locked and read-only
 * rows get a label where the switch would be. A count of 0 and an unknown count both show as a
 * dash.
 */
function ServerRow({ row, open, onOpen }: { row: McpServerRow; open: boolean; onOpen(id: string): void }) {
  const { id, name, transport, fact, where, places } = row;
  const state = useMcp(({ report }) => rowState(row, report?.off ?? []));
  const probe = useMcp(({ probes }) => ownOf(probes, id));
  const busy = useMcp(({ connecting }) => connecting.has(id));
  const calls = useMcp(({ usage }) => callsOf(row, usage));
  const about = [transport, fact, state === "ownoff" && "off in its own file"].filter(Boolean).join(" · ");
  // Rows from agy-ide are dimmed whatever their state; the others only when switched off, here or
  // in their own file.
  const dim = state === "off" || state === "ownoff" || where === "agy-ide";
  return (
    <div className={`with-control ${dim ? "dim" : ""}`}>
      <Row
        aria-label={`Open ${name}`}
        name={name}
        about={about}
        open={open}
        onOpen={() => onOpen(id)}
        mark={<span className="centred spine" style={{ background: PLACE_COLOUR[where] }} />}
        end={
          <>
            {places && (
              <span className="tag spare" data-hint="Listed in each of these; see its Places tab">
                {places.length} places
              </span>
            )}
            {where !== "office" && (probe || busy) && <StatusChip probe={probe} busy={busy} />}
            <span className="num times">{calls ? grouped(calls) : "–"}</span>
          </>
        }
      />
      {state === "locked" || state === "readonly" ? (
        <span className="firm tag fixed">
          {state === "locked" ? "locked" : where === "agy-cli" ? "agy’s list" : "read only"}
        </span>
      ) : (
        <Switch
          label={`${name} for Claude agents`}
          on={state === "on"}
          onChange={(on) => void switchServer(name, on)}
        />
      )}
    </div>
  );
}
