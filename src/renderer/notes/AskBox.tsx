/*
 * Collects what to send to an agent about one line of a note: which agent, work or a question, and
 * the words. These choices live in this component and are gone when it is unmounted. Sending hands
 * them to onSend inside attempt, and the button is off while that is busy. Closing after a send is
 * left to the caller.
 */
import { useRef, useState } from "react";
import type { NoteAgent } from "../../shared/notes/notes";
import type { AskMode } from "../../shared/todos/askMessage";
import { CodeWords } from "../ui/CodeWords";
import { Button, MainButton, TextField } from "../ui/Controls";
import { useEsc } from "../ui/popups";
import { useAttempt } from "../ui/useAttempt";
import { AgentChoice } from "./AgentChoice";

const MODES: readonly [AskMode, string][] = [
  ["work", "Work on it"],
  ["ask", "Ask a question"],
];

interface AskBoxProps {
  /** The words of the line that it is about. */
  title: string;
  agents: readonly NoteAgent[];
  onClose(): void;
  /**
   * Gets the words as typed, not trimmed. They can be blank for work, but the button stays off for
   * a blank question.
   */
  onSend(agentId: string, mode: AskMode, words: string): Promise<void>;
}

/** Gives a line to an agent, or asks one about it. */
export function AskBox({ title, agents, onClose, onSend }: AskBoxProps) {
  const [chosen, setChosen] = useState("");
  const [mode, setMode] = useState<AskMode>("work");
  const [words, setWords] = useState("");
  const { busy, attempt } = useAttempt();
  // The agents can change while the box is open. If the chosen one is gone, or none was chosen
  // yet, the first stands in; only an empty list leaves this undefined.
  const agent = agents.find(({ id }) => id === chosen) ?? agents[0];
  const panel = useRef<HTMLDivElement>(null);
  useEsc(panel, onClose);
  // This return has to stay below all the hooks: the list may fill while the box is open, and
  // React needs the same hooks in every render.
  if (!agent) {
    return (
      <div ref={panel} className="stack notes-side" role="dialog" aria-label="Ask an agent">
        <p className="text-muted notes-none">
          No agent in this project yet. Hire one to ask it about “
          <CodeWords text={title} />
          ”.
        </p>
      </div>
    );
  }

  return (
    <div ref={panel} className="stack notes-side" role="dialog" aria-label="Ask an agent">
      <h2>
        “<CodeWords text={title} />”
      </h2>
      <AgentChoice label="Agent" agents={agents} value={agent.id} onChange={setChosen} />
      <div className="seg" role="group" aria-label="What to ask">
        {MODES.map(([value, label]) => (
          <button key={value} type="button" aria-pressed={mode === value} onClick={() => setMode(value)}>
            {label}
          </button>
        ))}
      </div>
      <TextField
        rows={2}
        aria-label="What to say"
        placeholder={mode === "ask" ? "Your question" : "Anything to add? (optional)"}
        value={words}
        onChange={setWords}
      />
      <div className="choices">
        <Button onClick={onClose}>Cancel</Button>
        <MainButton
          disabled={busy || (mode === "ask" && !words.trim())}
          onClick={() => void attempt(() => onSend(agent.id, mode, words))}
        >
          Send
        </MainButton>
      </div>
    </div>
  );
}
