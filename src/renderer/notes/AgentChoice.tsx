/*
 * Draws a select of agents that keeps no choice itself: the caller's value decides what is shown,
 * and each change goes back to the caller.
 */
import type { NoteAgent } from "../../shared/notes/notes";
import { brandOf } from "../../shared/providers";

interface AgentChoiceProps {
  label: string;
  agents: readonly NoteAgent[];
  value: string;
  /** Stands before the agents when none need be chosen. */
  nobody?: string;
  /**
   * Gets the agent's id, or the value of the entry for nobody.
   */
  onChange(id: string): void;
}

export function AgentChoice({ label, agents, value, nobody, onChange }: AgentChoiceProps) {
  return (
    <select className="field" aria-label={label} value={value} onChange={({ target }) => onChange(target.value)}>
      {nobody && <option value="">{nobody}</option>}
      {agents.map(({ id, name, provider }) => (
        <option key={id} value={id}>{`${name} · ${brandOf(provider)}`}</option>
      ))}
    </select>
  );
}
