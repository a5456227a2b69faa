import type { OpenFile } from "../shell/state/layout";

interface CodePanelProps {
  agentId: string;
  agentName: string;
  /** How many files the agent wrote so far: a change asks for a fresh look. */
  edits: number;
  /** The folder of an agent that works in it directly, without a branch. */
  inPlace?: { path: string };
  /** What to open on. */
  open?: OpenFile;
  onChat(): void;
}

/** An agent's changes and files. */
export function CodePanel({ agentName }: CodePanelProps) {
  return <p className="note">{agentName}'s code has no view yet.</p>;
}
