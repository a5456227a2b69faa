/*
 * Draws the row about the selected agent, from its name and state to its cost, between the buttons
 * that step through the project's agents and the menu of them all. The name and the group each
 * turn into a text box while the store of open things holds "rename" or "regroup" with this
 * agent's id. Entering text hands it to an action, and closing the box clears that entry, which
 * brings the button back. One hover state is made here and shared by the menu and the pill for
 * waiting agents.
 */
import type { ListedAgent } from "../../shared/agents";
import { dollars } from "../../shared/amounts";
import { modeInfo } from "../../shared/modes";
import { cssColor } from "../pixel/canvas";
import { AskPill } from "../prompts/AskPill";
import { RemoteHead } from "../remote/RemoteHead";
import { regroup, rename, showCard, step } from "../state/agentActions";
import { useAgentsHere, useMode } from "../state/agents";
import { useStanding } from "../state/attention";
import { useLayout } from "../state/layout";
import { close, open, useOpen } from "../state/open";
import { useWorld } from "../state/world";
import { OutlineIcon } from "../ui/Icons";
import * as keyboard from "../ui/keyboard";
import { useHoverMenu } from "../ui/popups";
import { WordBox } from "../ui/WordBox";
import { AgentsMenu, OthersWaiting } from "./AgentsMenu";

/**
 * Shared end of both boxes. The keyboard is handed on just when a key closed the box; after a
 * click elsewhere it stays where that click put it.
 */
function leave(box: "rename" | "regroup", byKey: boolean) {
  close(box);
  if (byKey) keyboard.open();
}

export function Name({ agent }: { agent: ListedAgent }) {
  // Compares ids, so a box opened for one agent doesn't appear on the line of another after a
  // switch.
  const renaming = useOpen("rename")?.agentId === agent.id;
  if (renaming)
    return (
      <WordBox
        label="New name"
        value={agent.name}
        longest={20}
        onEnter={(text) => rename(agent.id, text)}
        onClose={(byKey) => leave("rename", byKey)}
      />
    );
  return (
    <button
      type="button"
      className="lifts agent-name cut"
      data-hint="Click for its profile card, double-click to rename"
      data-opens-card
      onClick={showCard}
      onDoubleClick={() => {
        // A double click arrives after its two single clicks, so showCard has already run by now.
        // The card has to go before the box takes the button's place.
        close("card");
        open("rename", { agentId: agent.id });
      }}
    >
      {agent.name}
    </button>
  );
}

/**
 * Three outcomes: the box while it is being edited, nothing for an agent without a group,
 * otherwise a pill that opens the box.
 */
export function Group({ agent }: { agent: ListedAgent }) {
  const grouping = useOpen("regroup")?.agentId === agent.id;
  // Feeds the box its known groups: agents without one add nothing and repeats fall away, so "ui",
  // none, "ui", "docs" gives "ui" and "docs".
  const agents = useAgentsHere();
  if (grouping)
    return (
      <WordBox
        label="Group"
        placeholder="group"
        value={agent.group ?? ""}
        longest={24}
        known={[...new Set(agents.flatMap((one) => one.group ?? []))]}
        onEnter={(text) => regroup(agent.id, text)}
        onClose={(byKey) => leave("regroup", byKey)}
      />
    );
  // Comes after the check for the box, so that an agent without a group can still be given its
  // first one.
  if (!agent.group) return null;
  return (
    <button
      type="button"
      className="pill group"
      data-hint="Change this agent's group"
      onClick={() => open("regroup", { agentId: agent.id })}
    >
      {agent.group}
    </button>
  );
}

/** The line of the selected agent. */
export function AgentLine({ agent }: { agent: ListedAgent }) {
  const { word, activity, ask } = useStanding(agent.id);
  const inChat = useLayout(({ view }) => view === "chat");
  const mode = useMode(agent.id);
  // Undefined until there are stats for this agent, and then no cost is drawn. A cost of 0 is
  // drawn.
  const cost = useWorld(({ stats }) => stats.get(agent.id)?.costUsd);
  const hover = useHoverMenu<HTMLSpanElement>();
  // The default mode gets no label, just like a mode not known yet.
  const shownMode = mode && mode !== "default" ? modeInfo(mode) : undefined;
  return (
    <section className="across head-compact" aria-label="Selected agent">
      <button
        type="button"
        className="icon-btn small back"
        aria-label="Previous agent"
        data-hint="Previous agent in this project"
        onClick={() => step(-1)}
      >
        <OutlineIcon name="chevron" size={14} />
      </button>
      <button
        type="button"
        className="icon-btn small next"
        aria-label="Next agent"
        data-hint="Next agent in this project"
        onClick={() => step(1)}
      >
        <OutlineIcon name="chevron" size={14} />
      </button>
      <Name agent={agent} />
      {ask && !inChat ? (
        <AskPill agentId={agent.id} />
      ) : (
        <span className="state-word" data-activity={activity}>
          <span className="dot" />
          {word}
        </span>
      )}
      <RemoteHead agent={agent} />
      <span className="across traits">
        <OthersWaiting hover={hover} />
        {agent.options?.role && <span className="text-muted text-s role-tag">{agent.options.role}</span>}
        <Group agent={agent} />
        {shownMode && (
          <span className="text-s medium mode" style={{ color: cssColor(shownMode.color) }}>
            {shownMode.label}
          </span>
        )}
      </span>
      {cost !== undefined && <span className="text-quiet text-s num cost">{dollars(cost)}</span>}
      <AgentsMenu current={agent.id} hover={hover} />
    </section>
  );
}
