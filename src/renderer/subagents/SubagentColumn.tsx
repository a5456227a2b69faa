/*
 * Shows the opened subagents of an agent as tabs in a resizable column, with the conversation of
 * the active one below. Which tabs are open is given from outside; clicks, Escape and the effects
 * here change it only through the open and close calls of the shared state. The polled records
 * give the tabs their names and states, close tabs whose record is gone and, if following is on,
 * open new ones. The conversation itself is looked up separately and repeatedly while its subagent
 * works.
 */
import { useContext, useEffect, useMemo, useRef, useState } from "react";
import type { ChatItem, SubagentInfo } from "../../shared/chat";
import { type SubagentState, subagentState, workedFor } from "../../shared/subagents";
import { elapsedLabel } from "../../shared/times";
import { StateDot, Timeline } from "../chat/cards/delegation/SubagentRow";
import { ReadOnly } from "../chat/ReadOnly";
import { useClock } from "../chat/useClock";
import { closeSubagent, openSubagent } from "../state/besideChat";
import { useSubagentPoll, useSubagentRecords } from "../state/subagentRecords";
import { useSubagentAsks } from "../state/waits";
import { AskContext } from "../ui/AskContext";
import { moveFocus } from "../ui/arrowKeys";
import { SmallButton } from "../ui/Controls";
import { Grip } from "../ui/Grip";
import { IconButton } from "../ui/Icons";
import { lookUp } from "../ui/lookUp";
import { keep, recall } from "../ui/memory";
import { qm } from "../ui/qm";
import { toast } from "../ui/toasts";
import { askToStop } from "./CrewPanel";
import { clampColumn, liveLine, signature, tabLabel, trimFork } from "./conversation";
import "./subagents.css";

/**
 * Milliseconds between two lookups of a conversation whose subagent is still at work.
 */
const POLL_MS = 1500;
const LABEL: Record<SubagentState, string> = {
  waiting: "STARTING",
  working: "WORKING",
  done: "DONE",
  stopped: "STOPPED",
};
const TONE: Record<SubagentState, string> = { waiting: "", working: "work", done: "ok", stopped: "bad" };

/**
 * Read once, when the column mounts. Anything that is no number or less than 320, the least width
 * that clamping allows, gives undefined, which leaves the width to the style sheet.
 */
const storedWidth = () => {
  const width = Number(recall("qm.subw"));
  return width >= 320 ? width : undefined;
};

/** The conversation of a subagent, followed while it works. */
function useConversation(agentId: string, id: string, works: boolean): readonly ChatItem[] {
  // Starts empty and isn't emptied when the id changes; the column gives each conversation its own
  // key, so another tab starts afresh.
  const [items, setItems] = useState<readonly ChatItem[]>([]);
  useEffect(() => {
    // Each lookup may bring a new array, so the held one is kept when the number of items and the
    // last id agree. React then skips the update, and the trimmed list isn't worked out again.
    const take = (found: readonly ChatItem[]) =>
      setItems((held) => (signature(held) === signature(found) ? held : found));
    // When the work ends, the effect runs again and looks up without an interval. What is returned
    // here is the effect's cleanup for the earlier lookup.
    return lookUp(() => qm.subagentChat(agentId, id), take, { everyMs: works ? POLL_MS : undefined });
  }, [agentId, id, works]);
  return items;
}

interface OneProps {
  agentId: string;
  agentName: string;
  id: string;
  /**
   * Missing while no record with this id is found; the view then falls back on general words.
   */
  info?: SubagentInfo;
}

/** What one subagent thought, said and ran, as in an agent's own chat. */
function Conversation({ agentId, agentName, id, info }: OneProps) {
  const ask = useContext(AskContext);
  const state = subagentState(info, Date.now());
  // One that is only starting counts too, so its conversation is polled before it has done
  // anything.
  const works = state === "working" || state === "waiting";
  const items = useConversation(agentId, id, works);
  const now = useClock(works);
  const worked = info && workedFor(info, now);
  const [said, say] = useState("");
  // Trimmed for display only. The live line below reads the full list.
  const shown = useMemo(() => trimFork(items), [items]);
  const asks = useSubagentAsks().get(id);
  // A question for the person goes before what the items tell, since an unanswered tool call would
  // otherwise read as work in progress.
  const live = asks ? `waiting for you: ${asks}` : liveLine(items, state);

  const { type = "agent", description = "", model, background, result } = info ?? {};
  // Empty parts fall out: type Explore without a model, in the background, reads "Explore ·
  // background · started by" and the agent's name.
  const about = [type, model, background && "background", `started by ${agentName}`].filter(Boolean).join(" · ");
  const stop = async () => {
    if (!info) return;
    const title = `Ask ${agentName} to stop “${description}”?`;
    // Nothing is sent unless the question is confirmed. The outcome, a failure's text included,
    // then shows beside the buttons.
    if (await ask({ title, body: `It costs ${agentName} a turn.`, confirm: `Ask ${agentName}` }))
      say(await askToStop(agentId, agentName, info));
  };

  return (
    <>
      <header className="ruled sub-head">
        <h3 className="cut-lines">{description || "Subagent"}</h3>
        <div className="across line">
          <span className={`pill as-words ${asks ? "ask" : TONE[state]}`}>{asks ? "NEEDS YOU" : LABEL[state]}</span>
          <small className="grow cut">{about}</small>
          <Timeline info={info} now={now} />
          {worked !== undefined && <small className="nums worked">{elapsedLabel(worked)}</small>}
        </div>
        <div className="choices">
          {state === "working" && <SmallButton onClick={() => void stop()}>Ask {agentName} to stop it</SmallButton>}
          {result && (
            <SmallButton
              onClick={() => navigator.clipboard.writeText(result).then(() => say("Copied its report."), toast)}
            >
              Copy report
            </SmallButton>
          )}
          {said && <small role="status">{said}</small>}
        </div>
      </header>
      <ReadOnly
        items={shown}
        label={`Conversation of ${description || "the subagent"}`}
        agentId={agentId}
        name={info?.type ?? "subagent"}
        busy={works}
        asks={asks !== undefined}
        empty={info ? "Nothing from it yet." : "Looking for it…"}
        live={live && `the subagent is ${live}`}
      />
    </>
  );
}

interface SubagentColumnProps {
  agentId: string;
  agentName: string;
  /**
   * The opened tabs in the order in which they are shown.
   */
  ids: readonly string[];
  active: string;
}

/** An agent's opened subagents, beside its chat. */
export function SubagentColumn({ agentId, agentName, ids, active }: SubagentColumnProps) {
  const infos = useSubagentRecords(agentId, (all) => all as (typeof all)[number][]);
  useSubagentPoll(agentId, true);
  const asks = useSubagentAsks();
  const [width, setWidth] = useState(storedWidth);
  const [following, setFollowing] = useState(() => recall("qm.subfollow") === "1");
  // The time of mounting, kept for the column's life, so that following passes over subagents that
  // began before it.
  const [since] = useState(Date.now);
  const column = useRef<HTMLElement>(null);
  const tabs = useRef<HTMLDivElement>(null);
  const infoOf = (id: string) => infos.find((info) => info.agentId === id);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another subagent is another selected tab, and its name makes it longer
  useEffect(() => {
    tabs.current?.querySelector("[data-selected]")?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [active, infoOf(active)?.description]);

  // Its record is cleared away some time after its end, and its conversation with it.
  const known = useSubagentRecords(agentId, (_infos, known) => known);
  // Waits until the records are known, since a list that is merely not loaded yet would close all
  // tabs.
  useEffect(() => {
    if (!known) return;
    for (const id of ids) if (!infos.some((info) => info.agentId === id)) closeSubagent(agentId, id);
  }, [known, ids, infos, agentId]);

  // Opens at most one in each run: the first record without a tab that began after the column was
  // mounted and is at work now. A change in the records or the tabs runs it again for the next.
  useEffect(() => {
    if (!following) return;
    const now = Date.now();
    const isNew = (info: SubagentInfo) => info.startedAt >= since && subagentState(info, now) === "working";
    const next = infos.find((info) => !ids.includes(info.agentId) && isNew(info));
    if (next) openSubagent(agentId, next.agentId);
  }, [following, infos, ids, since, agentId]);

  // Relies on the chat being the next sibling in the page. With a window of 1400 and a chat of
  // 600, a wanted 900 becomes 640, as 160 stay free; less than 320 is never given.
  const within = (wanted: number) => {
    const chat = column.current?.nextElementSibling?.getBoundingClientRect().width ?? 0;
    return clampColumn(wanted, innerWidth, chat);
  };
  // For a width that is final: it is stored as well as shown. While dragging, only the state
  // changes, so storage isn't written at each move.
  const settle = (next: number | undefined) => {
    setWidth(next);
    keep("qm.subw", next === undefined ? "" : String(next));
  };
  // Holds the latest width of a drag, so that the drop can store it without depending on a render
  // in between.
  const dragged = useRef(width);

  return (
    <aside
      ref={column}
      className="stack sub-column"
      style={{ width }}
      aria-label="Subagents"
      onKeyDown={(event) => {
        // An Escape that something inside has already handled is left alone, so that it doesn't
        // close the panel too.
        if (event.key !== "Escape" || event.defaultPrevented) return;
        event.preventDefault();
        // Without an id this closes the whole panel, not one tab.
        closeSubagent(agentId);
      }}
    >
      <Grip
        className="sub-edge"
        label="Resize the subagents panel"
        value={width}
        steps={{ ArrowLeft: 24, ArrowRight: -24 }}
        onGrab={() =>
          ({ clientX }) => {
            // The grip moves the left edge, so the width is measured from the right one: with that
            // at 900 and the pointer at 500, 400 is wanted. For the same reason the left arrow
            // widens.
            dragged.current = within(column.current!.getBoundingClientRect().right - clientX);
            setWidth(dragged.current);
          }}
        onDrop={() => settle(dragged.current)}
        onStep={(by) => settle(within((width ?? column.current!.getBoundingClientRect().width) + by))}
        onReset={() => settle(undefined)}
      />
      <div className="ruled across sub-tabs">
        <div
          ref={tabs}
          className="tabs"
          role="tablist"
          aria-label="Subagents opened"
          onKeyDown={(event) => moveFocus(event, "[role=tab]")}
        >
          {ids.map((id) => {
            const info = infoOf(id);
            // Until a record is found, the start of the id stands in for the name.
            const name = info ? tabLabel(info) : id.slice(0, 7);
            return (
              <span
                key={id}
                className="sub-tab"
                data-selected={id === active || undefined}
                data-needs-you={asks.has(id) || undefined}
              >
                <button
                  type="button"
                  role="tab"
                  aria-selected={id === active}
                  title={info?.description}
                  onClick={() => openSubagent(agentId, id)}
                >
                  <StateDot state={subagentState(info, Date.now())} />
                  {name}
                </button>
                <IconButton
                  icon="cross"
                  className="small"
                  label={`Close ${info ? name : id}`}
                  tip="Close this tab"
                  onClick={() => closeSubagent(agentId, id)}
                />
              </span>
            );
          })}
        </div>
        <IconButton
          icon="eye"
          label="Follow the newest"
          tip="When a new subagent starts, open it here"
          pressed={following}
          onClick={() => {
            // Both lines read the value from before the click, so what is stored is the opposite
            // of it, in step with the new state.
            setFollowing(!following);
            keep("qm.subfollow", following ? "" : "1");
          }}
        />
        <IconButton
          icon="cross"
          label="Close the subagents panel"
          tip="Close (Esc)"
          onClick={() => closeSubagent(agentId)}
        />
      </div>
      <Conversation key={active} agentId={agentId} agentName={agentName} id={active} info={infoOf(active)} />
    </aside>
  );
}
