/*
 * Shows how many agents the project has, and opens a menu that leads to each of them. While the
 * menu is shown it looks up when the agents were last active, sorts them by that, and draws one
 * cell each with a heading where the group changes. Marks from the attention store drive the dots,
 * the count beside the button and the "read" buttons. The pill for waiting agents works on the
 * same menu through the shared hover object, so both must be given the same one.
 */
import { useEffect, useState } from "react";
import type { ListedAgent } from "../../shared/agents";
import { select } from "../state/agentActions";
import { useAgentsHere } from "../state/agents";
import { markRead, useAttention, useStanding } from "../state/attention";
import { isNews, type Mark } from "../state/finished";
import { open } from "../state/open";
import { agentsByRecent } from "../state/order";
import { MenuItem, QuietButton } from "../ui/Controls";
import { IconButton, OutlineIcon } from "../ui/Icons";
import { Identicon } from "../ui/Identicon";
import { openAndFocus } from "../ui/keyboard";
import { lookUp } from "../ui/lookUp";
import type { useHoverMenu } from "../ui/popups";
import { QuickPanel } from "../ui/QuickPanel";
import { qm } from "../ui/qm";
import { keysOf } from "../ui/shortcuts";

/** When each agent last did something, read as the menu opens. */
function useSeenAt(shown: boolean): Record<string, number | undefined> {
  // Empty until the lookup answers, so the first drawing of an opened menu sorts by the times the
  // agents themselves carry.
  const [seenAt, setSeenAt] = useState<Record<string, number | undefined>>({});
  useEffect(() => {
    if (!shown) return;
    // An agent without a time is stored as 0, not left out: the menu falls back to the agent's own
    // time just for ids missing here.
    const stop = lookUp(qm.listAgents, (agents) =>
      setSeenAt(Object.fromEntries(agents.map((agent) => [agent.id, agent.activeAt ?? 0]))),
    );
    // Runs as the menu closes or goes away. Stopping the lookup and emptying the times lets the
    // next opening begin afresh, not with the order of the last one.
    return () => {
      stop();
      setSeenAt({});
    };
  }, [shown]);
  return seenAt;
}

interface CellProps {
  agent: ListedAgent;
  /**
   * Place in the sorted menu, counted from 1. It can differ from one opening to the next.
   */
  number: number;
  current: boolean;
  /**
   * Missing when there is nothing new. "done" also brings the button that marks the agent as read.
   */
  mark?: Mark;
  onPick(): void;
}

/**
 * The first nine cells carry their digit, on screen and in data-n; from the tenth on both are left
 * out. data-waits and aria-current are what the pill's search looks for, so they have to stay on
 * the cell.
 */
function Cell({ agent, number, current, mark, onPick }: CellProps) {
  const { word, activity, ask } = useStanding(agent.id);
  // Replaces the state's word by "Finished", unless the agent asks something: the question goes
  // first.
  const finished = isNews(activity, mark, agent.cutOff);
  return (
    <div className="agent-cell">
      <MenuItem
        data-activity={activity}
        data-n={number <= 9 ? number : undefined}
        data-waits={mark === "need" || undefined}
        aria-current={current || undefined}
        title={`${agent.name}: ${word}`}
        onClick={onPick}
      >
        <span className="face-box">
          <Identicon name={agent.name} size={28} />
          <span className={`mark ${mark ?? ""}`} />
        </span>
        <span className="grow stack words">
          <span className="cut">{agent.name}</span>
          {ask ? <small className="text-ask ask">{ask}</small> : <small>{finished ? "Finished" : word}</small>}
        </span>
        {number <= 9 && <span className="note digit">{number}</span>}
      </MenuItem>
      {mark === "done" && (
        <button
          type="button"
          className="icon-btn small"
          aria-label={`Mark ${agent.name} as read`}
          data-hint="Mark as read"
          onClick={() => markRead([agent.id])}
        >
          <OutlineIcon name="tick" size={12} />
        </button>
      )}
    </div>
  );
}

/**
 * Each begins with a full stop because it is joined to the button's title: "All agents in this
 * project. Another agent needs you".
 */
const NEWS: Record<Mark, string> = { need: ". Another agent needs you", done: ". Another agent finished" };

type Hover = ReturnType<typeof useHoverMenu<HTMLSpanElement>>;

/** Says that an agent nobody looks at waits for the person, and opens the menu on the next that does. */
export function OthersWaiting({ hover: { pinned, menu, wrap, onKeyDown } }: { hover: Hover }) {
  const waiting = useAttention(({ marks }) => Object.values(marks).includes("need"));
  if (!waiting) return null;
  // Finds the cell to focus. It is a function because the cells exist just while the menu is
  // shown, so it can't be worked out before the opening.
  const next = () => {
    // The current cell is fetched along with the waiting ones, in page order, to serve as the
    // starting point. The wrapper is the element that AgentsMenu puts its ref on.
    const cells = [...wrap.current!.querySelectorAll<HTMLElement>("[data-waits], [aria-current]")];
    const at = cells.findIndex((cell) => cell.ariaCurrent);
    // Wraps round: with waiting A, current B and waiting C it gives C; with just A and B it runs
    // past the end and gives A. Without a current cell the index is -1, which gives the first.
    return cells[at + 1] ?? cells[0];
  };
  // A menu that is already pinned isn't clicked again; the focus just moves on.
  const onClick = () => openAndFocus(() => pinned || menu.click(), next);
  return (
    <button
      type="button"
      className="pill ask"
      title="Another agent is waiting for you"
      onClick={onClick}
      onKeyDown={onKeyDown}
    >
      others waiting
    </button>
  );
}

/** The button with the number of agents, and the menu that leads to each. */
export function AgentsMenu({ current, hover }: { current: string; hover: Hover }) {
  const agents = useAgentsHere();
  const marks = useAttention((attention) => attention.marks);
  const dot = useAttention((attention) => attention.agentsDot);
  const { open: shown, menu, wrap, onKeyDown } = hover;
  const seenAt = useSeenAt(shown);
  // Nothing is sorted while the menu is closed. Headings compare each cell with the one before it,
  // so a group gets a single heading as long as the order keeps its agents together.
  const cells = shown
    ? agentsByRecent(agents.map((agent) => ({ ...agent, activeAt: seenAt[agent.id] ?? agent.activeAt })))
    : [];
  const unread = Object.values(marks).includes("done");

  return (
    <span className="inline pop-anchor agents-menu" ref={wrap} onPointerEnter={menu.enter} onPointerLeave={menu.leave}>
      <QuietButton
        aria-label="Agents"
        aria-haspopup="menu"
        aria-expanded={shown}
        title={`All agents in this project${dot ? NEWS[dot] : ""}`}
        onClick={menu.click}
        onKeyDown={onKeyDown}
      >
        {agents.length}
        <OutlineIcon name="chevron" size={12} />
      </QuietButton>
      {dot && <span className={`count ${dot}`}>{Object.values(marks).filter((mark) => mark === dot).length}</span>}
      {shown && (
        <QuickPanel
          label="Agents"
          title="Agents"
          count={agents.length}
          actions={
            unread && (
              <IconButton
                icon="ticks"
                className="small"
                label="Mark all as read"
                onClick={() => markRead(agents.map((agent) => agent.id))}
              />
            )
          }
          footer={
            <>
              <QuietButton
                role="menuitem"
                onClick={() => {
                  // The menu is told of the choice before the action, here and in the cells.
                  menu.chosen();
                  open("hire");
                }}
              >
                + Agent
              </QuietButton>
              <span className="note">{keysOf("agent-switch").split(" ").at(-1)} to step</span>
            </>
          }
        >
          {cells.flatMap((agent, i) => [
            agent.group && agent.group !== cells[i - 1]?.group && (
              <div key={`group ${agent.group}`} className="menu-head group">
                {agent.group}
              </div>
            ),
            <Cell
              key={agent.id}
              agent={agent}
              number={i + 1}
              current={agent.id === current}
              mark={marks[agent.id]}
              onPick={() => {
                menu.chosen();
                select(agent.id);
              }}
            />,
          ])}
        </QuickPanel>
      )}
    </span>
  );
}
