/** The agent that a terminal's selected text can be sent to. */
export interface SelectionTarget {
  agentId: string;
  /** Text was attached to the agent's message. */
  onAttached(): void;
}

interface TerminalViewProps {
  /** An agent's id for its own terminal, else a shell's. */
  ptyId: string;
  /** A hidden view stays in the page and never sends a size. */
  visible: boolean;
  /** Any change takes the keyboard. */
  focusTick: number;
  ask?: SelectionTarget;
}

export function TerminalView({ visible }: TerminalViewProps) {
  return <p hidden={!visible}>The terminal's view isn't built yet.</p>;
}
