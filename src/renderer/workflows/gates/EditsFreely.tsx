import { useTeam } from "../../state/agents";

/** The agent's program doesn't ask before it edits a file, so no step keeps it from that. */
export const useEditsFreely = (agentId: string): boolean =>
  useTeam(({ all }) => all.some(({ id, hooksOff }) => id === agentId && hooksOff === true));

/** On a card that would otherwise hold its edits. */
export const EditsFreely = ({ name }: { name: string }) => (
  <p className="note">
    Hooks are switched off in your settings for Claude Code, so {name} can edit files before you answer. Its commits and
    pushes still wait.
  </p>
);
