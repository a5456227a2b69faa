/*
 * Sends a question about a task, or the task itself, to an agent of the project. AskAgentBox shows
 * the form only if there are agents. AskForm holds the choice of agent, the mode and the words,
 * and also keeps the words under a key for the task, so that a half-written message can be
 * recalled. On sending, the board makes the message first and tellAgent then passes it on; both
 * run inside one `change`, so a failure of either counts as not sent.
 */
import { useState } from "react";
import type { ListedAgent } from "../../../shared/agents";
import { brandOf } from "../../../shared/providers";
import type { Todo } from "../../../shared/todos/board";
import { tellAgent } from "../../state/agentActions";
import { useAgentsHere } from "../../state/agents";
import { useStanding } from "../../state/attention";
import { useActivity } from "../../state/world";
import { Check, Labelled, Segments, TextField } from "../../ui/Controls";
import { withKeyboard } from "../../ui/keyboard";
import { useAttempt } from "../../ui/useAttempt";
import { keepWriting, recallWriting, sinceSent } from "../../ui/writing";
import { useChange } from "../change";
import { useWritingKey } from "./useDraft";

/**
 * A question needs words before the button works; "work" can be sent with none, as the task says
 * enough.
 */
const MODES = [
  { value: "ask", label: "Ask a question" },
  { value: "work", label: "Work on it" },
] as const;
type Mode = (typeof MODES)[number]["value"];

/** Asks an agent of the project about a task, or gives it the task. */
export function AskAgentBox({ task }: { task: Todo }) {
  const agents = useAgentsHere();
  return (
    <section className="ask-agent" aria-label="Ask an agent">
      <h4>Ask an agent</h4>
      {agents.length === 0 ? (
        <p className="faint">No agent in this project yet. Hire one to ask it about this task.</p>
      ) : (
        <AskForm task={task} agents={agents} />
      )}
    </section>
  );
}

function AskForm({ task, agents }: { task: Todo; agents: readonly ListedAgent[] }) {
  const change = useChange();
  // Begins with the agent that has claimed the task, else the first one. The claimer may not be
  // among the agents here: then `agent` below is undefined, the menu shows "Choose one" and the
  // button is off.
  const [chosen, setChosen] = useState(task.claimedBy?.id ?? agents[0]?.id ?? "");
  const [mode, setMode] = useState<Mode>("ask");
  const key = useWritingKey(task.id, "ask");
  // Reads what is kept at the moment of the call, not what the last drawing knew; `send` relies on
  // that.
  const typed = () => recallWriting<{ words: string }>(key)?.words ?? "";
  const [words, setWords] = useState(typed);
  const write = (words: string) => {
    setWords(words);
    // Emptied text is kept as undefined, not as a record with no words.
    keepWriting(key, words ? { words } : undefined);
  };
  const [openChat, setOpenChat] = useState(true);
  const { busy, attempt } = useAttempt();
  const [sent, setSent] = useState<{ name: string; mode: Mode }>();
  const agent = agents.find(({ id }) => id === chosen);
  const asleep = useActivity(chosen) === "asleep";

  const send = ({ id, name }: ListedAgent) =>
    attempt(async () => {
      const worked = await change(async (todos, folder) => {
        const message = await todos.ask(folder, task.id, id, mode, words);
        await tellAgent(id, message, openChat);
      });
      // On a refusal the words stay in the field for another try, and no "Sent to" appears.
      if (!worked) return;
      setSent({ name, mode });
      // `words` is still the text that was sent, while typed() gives what is kept now. The field
      // stays open during the wait, so the two can differ, and sinceSent gets both.
      write(sinceSent(typed(), words));
    });

  return (
    <>
      <Labelled label="Agent">
        <select
          className="field"
          aria-label="Agent to ask"
          value={agent ? chosen : ""}
          onChange={({ target }) => {
            // The line about the last sending names another agent, so it goes when the choice
            // changes.
            setChosen(target.value);
            setSent(undefined);
          }}
        >
          {!agent && <option value="">Choose one</option>}
          {agents.map((one) => (
            <AgentOption key={one.id} agent={one} />
          ))}
        </select>
      </Labelled>
      <Segments<Mode> label="What to ask" value={mode} choices={MODES} onChange={setMode} />
      <TextField
        ref={withKeyboard}
        className="grow-box"
        rows={2}
        aria-label="What to say"
        placeholder={mode === "ask" ? "Your question" : "Anything to add? (optional)"}
        value={words}
        onChange={write}
      />
      <Check label={`Open ${agent?.name ?? "its"} chat after sending`} checked={openChat} onChange={setOpenChat} />
      <button
        type="button"
        className="btn primary soft"
        disabled={!agent || busy || (mode === "ask" && !words.trim())}
        onClick={() => agent && void send(agent)}
      >
        Send to {agent?.name ?? "agent"}
      </button>
      <p className="note">
        {agent?.name ?? "The agent"} gets todo#{task.id}, its notes and the message it came from.
        {agent && asleep && " It is asleep and wakes to read it."}
      </p>
      {sent && (
        <p role="status">
          Sent to <b>{sent.name}</b> · just now
          {sent.mode === "work" && ` · ${sent.name} is on it now`}
        </p>
      )}
    </>
  );
}

/**
 * A component of its own because the standing comes from a hook, which can't be called inside the
 * loop over agents.
 */
function AgentOption({ agent: { id, name, provider } }: { agent: ListedAgent }) {
  const { word } = useStanding(id);
  return (
    <option value={id}>
      {name} · {brandOf(provider)} · {word}
    </option>
  );
}
