import { type KeyboardEvent, useId, useState } from "react";
import type { ListedAgent } from "../../shared/agents";
import { modeInfo } from "../../shared/modes";
import { cssColor } from "../pixel/canvas";
import { RemoteHead } from "../remote/RemoteHead";
import { regroup, rename, step } from "../state/agentActions";
import { useAgentsHere } from "../state/agents";
import { takeFocus } from "../state/layout";
import { close, open, useOpen } from "../state/open";
import { useActivity, useWorld } from "../state/world";
import { OutlineIcon } from "../ui/Icons";
import { useHoverMenu } from "../ui/popups";
import { toast } from "../ui/toasts";
import { AgentsMenu, OthersWaiting } from "./AgentsMenu";

interface BoxProps {
  label: string;
  value: string;
  longest: number;
  placeholder?: string;
  /** Words to choose from. */
  known?: string[];
  /** Fails with the refusal: the box stays, with what was typed. */
  onEnter(text: string): Promise<void>;
  onClose(): void;
}

/** A small box in place of a word. */
function Box({ label, value, longest, placeholder, known = [], onEnter, onClose }: BoxProps) {
  const [text, setText] = useState(value);
  const list = useId();
  const leave = () => {
    onClose();
    takeFocus();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // A name that is still being composed takes its own Enter and Esc.
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Escape") {
      event.stopPropagation();
      leave();
    } else if (event.key === "Enter") onEnter(text).then(leave, toast);
  };
  return (
    <>
      <input
        className="field word-box"
        aria-label={label}
        maxLength={longest}
        placeholder={placeholder}
        list={known.length ? list : undefined}
        value={text}
        autoFocus
        onFocus={(event) => event.target.select()}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onKeyDown}
        onBlur={onClose}
      />
      {known.length > 0 && (
        <datalist id={list}>
          {known.map((word) => (
            <option key={word} value={word} />
          ))}
        </datalist>
      )}
    </>
  );
}

export function Name({ agent }: { agent: ListedAgent }) {
  const renaming = useOpen("rename")?.agentId === agent.id;
  if (renaming)
    return (
      <Box
        label="New name"
        value={agent.name}
        longest={20}
        onEnter={(text) => rename(agent.id, text)}
        onClose={() => close("rename")}
      />
    );
  return (
    <button
      type="button"
      className="agent-name cut"
      data-hint="Rename"
      onClick={() => open("rename", { agentId: agent.id })}
    >
      {agent.name}
    </button>
  );
}

export function Group({ agent }: { agent: ListedAgent }) {
  const grouping = useOpen("regroup")?.agentId === agent.id;
  const agents = useAgentsHere();
  if (grouping)
    return (
      <Box
        label="Group"
        placeholder="group"
        value={agent.group ?? ""}
        longest={24}
        known={[...new Set(agents.flatMap((one) => one.group ?? []))]}
        onEnter={(text) => regroup(agent.id, text)}
        onClose={() => close("regroup")}
      />
    );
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
  const activity = useActivity(agent.id);
  const mode = useWorld(({ world }) => world.get(agent.id)?.mode);
  const cost = useWorld(({ stats }) => stats.get(agent.id)?.costUsd);
  const hover = useHoverMenu<HTMLSpanElement>();
  const shownMode = mode && mode !== "default" ? modeInfo(mode) : undefined;
  return (
    <section className="head-compact" aria-label="Selected agent">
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
      <span className="state-word" data-activity={activity}>
        <span className="dot" />
        {activity}
      </span>
      <RemoteHead agent={agent} />
      <span className="traits">
        <OthersWaiting hover={hover} />
        {agent.options?.role && <span className="role-tag">{agent.options.role}</span>}
        <Group agent={agent} />
        {shownMode && (
          <span className="mode" style={{ color: cssColor(shownMode.color) }}>
            {shownMode.label}
          </span>
        )}
      </span>
      {cost !== undefined && <span className="cost">${cost.toFixed(2)}</span>}
      <AgentsMenu current={agent.id} hover={hover} />
    </section>
  );
}
