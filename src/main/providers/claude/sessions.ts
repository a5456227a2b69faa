// Tells which session a report is of. The program can split off sessions that go on in the background with the launch's
// token and settings. If one passed for the agent's own, the agent would change to another conversation.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { type Json, textOf, wordOf } from "./json";

/** A background session has a folder among the program's jobs, named by the beginning of its id. */
function hasJob({ transcript_path }: Json): boolean {
  const [, config, id] =
    textOf(transcript_path)?.match(/^(.+)[\\/]projects[\\/][^\\/]+[\\/]([\w-]{8})[^\\/]*\.jsonl$/) ?? [];
  return config !== undefined && existsSync(join(config, "jobs", id!));
}

export function createSessions() {
  const own = new Map<string, { token: string; id: string }>();
  return {
    /** The id of the agent's own session if the report is of one in the background. */
    ownSession(agentId: string, token: string, payload: Json) {
      const id = wordOf(payload.session_id);
      if (!id) return undefined;
      const known = own.get(agentId);
      // The first session to report after a launch is the launched one, even if it once ran in the background.
      if (known?.token === token && known.id !== id && hasJob(payload)) return known.id;
      own.set(agentId, { token, id });
      return undefined;
    },
  };
}
