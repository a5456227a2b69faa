/*
 * Lists one agent's subagents, those at work first and the finished ones behind a button, and
 * offers for each what fits its state. The records, the time and the asks come in as props, and
 * the one moment given decides states, counts and grouping, so these agree within a render. A
 * request to stop one goes as a chat message to the main agent, while interrupting all calls the
 * bridge directly. Both report back through the status line that the panel keeps.
 */
import { useState } from "react";
import { errText } from "../../bridge/errors";
import type { SubagentInfo } from "../../shared/chat";
import { subagentState } from "../../shared/subagents";
import { chatOf } from "../chat/agentChats";
import { StateBar, StateDot, SubagentRowView } from "../chat/cards/delegation/SubagentRow";
import { openSubagent } from "../state/besideChat";
import { QuietButton, SmallButton } from "../ui/Controls";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import { type CrewRow, crewCounts, crewRows, followUpText, splitCrew, stopRequestText, stopTool } from "./crew";
import "./subagents.css";
import * as keyboard from "../ui/keyboard";

/** Asks the main agent to stop one: its program can't be told from outside. Gives what to say about it. */
export const askToStop = (agentId: string, name: string, info: SubagentInfo, what = "it"): Promise<string> =>
  qm.chatSend(agentId, stopRequestText(info)).then(() => `Asked ${name} to stop ${what}.`, errText);

/**
 * Takes two clicks: the first only swaps the button for an explanation with a send and a cancel
 * button, since the request costs the main agent a turn.
 */
function StopAsk({ name, tool, onSend }: { name: string; tool: string; onSend(): void }) {
  const [sure, setSure] = useState(false);
  if (!sure) {
    const why = `Claude Code has no way to stop just one from outside, so this asks the main agent to run its ${tool} tool`;
    return (
      <SmallButton title={why} onClick={() => setSure(true)}>
        Ask {name} to stop this one
      </SmallButton>
    );
  }
  return (
    <>
      <p className="grow">
        Sends {name} a message and uses one of {name}’s turns. It may take a moment, and {name} decides whether to do
        it.
      </p>
      <SmallButton
        onClick={() => {
          // Back to the first step before sending, so that another request has to be confirmed
          // again.
          setSure(false);
          onSend();
        }}
      >
        Send the request
      </SmallButton>
      <QuietButton onClick={() => setSure(false)}>Cancel</QuietButton>
    </>
  );
}

interface CrewPanelProps {
  agentId: string;
  /** The main agent's name. */
  name: string;
  infos: readonly SubagentInfo[];
  /**
   * The moment in milliseconds by which states are judged. The caller has to renew it for running
   * times to move on.
   */
  now: number;
  /** What those that wait for the person wait for. */
  asks: ReadonlyMap<string, string>;
  /** Before something is shown in the agent's chat or beside it. */
  onLeave?(): void;
}

/** All subagents of one agent, with what the person can do to each. */
export function CrewPanel({ agentId, name, infos, now, asks, onLeave }: CrewPanelProps) {
  const [said, say] = useState("");
  const [opened, setOpened] = useState(false);
  // A finished parent is still in the active list while one below it works, so the length of that
  // list can be greater than the number working.
  const { active, finished } = splitCrew(crewRows(infos), now);
  const { working, done, stopped } = crewCounts(infos, now);
  // The number working is a string and so always stays, while a zero for the others is falsy and
  // gets filtered out below: 2, 0 and 1 read "2 working · 1 stopped".
  const counts = [`${working} working`, done && `${done} done`, stopped && `${stopped} stopped`];

  const interruptAll = async () => {
    // Both calls start together, and the message comes only after both succeed. A rejection skips
    // it and passes on to the run helper that the button uses.
    await Promise.all([qm.chatInterrupt(agentId), qm.stopSubagents(agentId)]);
    say(`Interrupted ${name}.`);
  };

  // Draws a row for either list. The level from the crew rows is handed on so that a child can
  // stand deeper than its parent.
  const row = ({ info, level }: CrewRow) => {
    const state = subagentState(info, now);
    const show = () => {
      // Leaving comes first: in the window of all agents it selects this agent and closes the
      // window, and only then is the conversation opened beside the chat.
      onLeave?.();
      openSubagent(agentId, info.agentId);
    };
    // Sends nothing itself. It puts the subagent's type, description and id as a quote into the
    // agent's message box and opens the keyboard there, so the person writes the rest.
    const followUp = () => {
      onLeave?.();
      const { box } = chatOf(agentId);
      box.quote(followUpText(info));
      keyboard.open(agentId);
    };
    return (
      <SubagentRowView
        key={info.agentId}
        agentId={agentId}
        type={info.type}
        description={info.description}
        info={info}
        state={state}
        now={now}
        level={level}
        ask={asks.get(info.agentId)}
        onOpen={show}
        actions={
          <>
            <SmallButton title="Read this subagent's own conversation in a panel beside the chat" onClick={show}>
              Open conversation
            </SmallButton>
            {state === "working" ? (
              <StopAsk
                name={name}
                tool={stopTool(info)}
                onSend={() => void askToStop(agentId, name, info, `“${info.description}”`).then(say)}
              />
            ) : (
              <SmallButton
                title="Put this subagent into your message as a quote, so the main agent can continue it"
                onClick={followUp}
              >
                Follow up
              </SmallButton>
            )}
          </>
        }
      />
    );
  };

  return (
    <section className="crew" aria-label={`Subagents of ${name}`}>
      <header>
        <StateDot state={working ? "working" : "done"} />
        <b>{name}</b>
        <small className="grow cut">{counts.filter(Boolean).join(" · ")}</small>
        {working > 0 && (
          <button
            type="button"
            className="btn small danger soft"
            title={`Interrupt ${name}: this stops every subagent that is working, not just one`}
            onClick={() => run(() => interruptAll())}
          >
            Interrupt all
          </button>
        )}
      </header>
      {active.length > 0 && <StateBar states={active.map(({ info }) => subagentState(info, now))} />}
      {said && (
        <p className="crew-said" role="status">
          {said}
        </p>
      )}
      {active.length > 0 ? active.map(row) : <p className="crew-none">Nothing is working right now.</p>}
      {finished.length > 0 && (
        <QuietButton aria-expanded={opened} onClick={() => setOpened(!opened)}>
          {opened ? "Hide" : "Show"} {finished.length} finished
        </QuietButton>
      )}
      {opened && finished.map(row)}
    </section>
  );
}
