// Which of the program's sessions reports. It can split off others that go on in the background, with the launch's token
// and settings: taken for the agent's own, they would change its conversation for another.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { type Json, textOf, wordOf } from "./json";

/** A background session has a folder among the program's jobs, named by the beginning of its id. */
function hasJob({ transcript_path }: Json): boolean {
  const [, config, id] =
    textOf(transcript_path)?.match(/^(.+)[\\/]projects[\\/][^\\/]+[\\/]([\w-]{8})[^\\/]*\.jsonl$/) ?? [];
  return config !== undefined && existsSync(join(config, "jobs", id!));
}

interface Sessions {
  /** The agent's own session, when the report is of one in the background. */
  ownSession(agentId: string, token: string, payload: Json): string | undefined;
}

export function createSessions(): Sessions {
  const own = new Map<string, { token: string; id: string }>();
  return {
    ownSession(agentId, token, payload) {
      const id = wordOf(payload.session_id);
      if (!id) return undefined;
      const known = own.get(agentId);
      // The first to report after a launch is the one that was launched, also when it once ran in the background.
      if (known?.token === token && known.id !== id && hasJob(payload)) return known.id;
      own.set(agentId, { token, id });
      return undefined;
    },
  };
}
