/*
 * Lists what the message to one agent already holds, and lets each piece be jumped to or taken
 * off. It keeps only a copy: it asks for the chips by an event on the window, and draws what the
 * answering events bring. Taking one off is a request too, so a chip stays in sight until a
 * changed list arrives.
 */
import { useEffect, useState } from "react";
import { CONTEXT_ASK, CONTEXT_CHANGED, CONTEXT_REMOVE, type HeldChip, type HeldChips } from "../../ui/context";
import { OutlineIcon } from "../../ui/Icons";
import type { CodeJump } from "./useAskSelection";
import "./ask.css";

interface ContextTrayProps {
  agentId: string;
  onJump(jump: CodeJump): void;
  /** Turns to the agent's chat, with the keyboard in its message box. */
  onOpenChat(): void;
}

const send = (event: string, detail: object) => window.dispatchEvent(new CustomEvent(event, { detail }));

/** What the message to the agent already holds, in sight of the code. */
export function ContextTray({ agentId, onJump, onOpenChat }: ContextTrayProps) {
  const [chips, setChips] = useState<HeldChip[]>([]);

  useEffect(() => {
    // Drops the former agent's chips at once, as they would stay in sight until an answer for the
    // new one comes.
    setChips([]);
    const onChange = (event: Event) => {
      const held = (event as CustomEvent<HeldChips>).detail;
      // The window carries the events for all agents, so those for another one are passed over.
      if (held.agentId === agentId) setChips(held.chips);
    };
    // Has to come before the question: `dispatchEvent` runs its listeners before it returns, so an
    // answer given right away would otherwise be missed.
    window.addEventListener(CONTEXT_CHANGED, onChange);
    send(CONTEXT_ASK, { agentId });
    return () => window.removeEventListener(CONTEXT_CHANGED, onChange);
  }, [agentId]);

  if (!chips.length) return null;
  return (
    <div className="across context-tray" role="group" aria-label="In the message to the agent">
      <span>In the message</span>
      {chips.map(({ id, label, source, jump }) => (
        <span key={id} className="context-chip">
          <button
            type="button"
            disabled={!jump}
            title={jump ? "Go to these lines" : source}
            onClick={() => onJump(jump as CodeJump)}
          >
            {label}
          </button>
          <button
            type="button"
            title="Take this off the message"
            aria-label={`Take ${label} off the message`}
            onClick={() => send(CONTEXT_REMOVE, { agentId, id })}
          >
            <OutlineIcon name="cross" size={10} />
          </button>
        </span>
      ))}
      <button
        type="button"
        className="btn quiet small"
        title="Open the chat, where the message box holds these"
        onClick={onOpenChat}
      >
        Open chat
      </button>
    </div>
  );
}
