// Whether Claude Code goes on by itself when a turn ends. A message that it gets while it works waits in its queue and
// then begins a turn that no hook tells of, or goes into the running one: only the conversation says which.
import { statSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";
import { asHappened, isCommand } from "../../../shared/queue";
import { steadyNow } from "../../base/clock";
import { type Json, wordOf } from "./json";
import { type Change, changesSince, type FilePoint, queueAfter } from "./transcript/queue";

/** The program writes its conversation that much late. */
export const LATE_MS = 250;

/** One of the program's conversations, read up to its `bytes`. */
type Conversation = FilePoint & { changes: Change[] };

/** One launch of an agent's program: its queue ends with it. */
interface Launch {
  token: string;
  /** By their sessions: the program takes its queue along into a new conversation. */
  conversations: Map<string, Conversation>;
  since: number;
  /** The id of the turn that the program last reported of. */
  turn?: string;
  /** How many prompts are on their way into the queue, and when the last one got there. */
  arriving: number;
  arrivedAt: number;
}

export interface FollowingTurns {
  /** Notes where the conversation stands, as each report of the agent's own session tells. */
  noteConversation(agentId: string, token: string, payload: Json): void;
  /** A prompt is on its way into the program until `done`. One that `isQueued` waits for the running turn to end. */
  promptArrives(agentId: string, payload: Json): { isQueued: boolean; done(): void };
  /** Whether another turn follows at once on the one that ends. The program waits for the answer. */
  anotherFollows(agentId: string): Promise<boolean>;
}

export function createFollowingTurns(): FollowingTurns {
  const launches = new Map<string, Launch>();

  function begin(token: string, sessionId: string, file: string): Launch {
    const bytes = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
    const since = Date.now();
    const conversations = new Map([[sessionId, { file, at: since, bytes, changes: [] }]]);
    return { token, conversations, since, arriving: 0, arrivedAt: Number.NEGATIVE_INFINITY };
  }

  async function queueOf({ conversations, since }: Launch): Promise<string[]> {
    for (const conversation of conversations.values()) {
      const { bytes } = conversation;
      const { changes, end } = await changesSince(conversation);
      // Another report may have had it read meanwhile.
      if (conversation.bytes !== bytes) continue;
      conversation.bytes = end;
      conversation.changes.push(...changes.filter(({ at }) => at >= since));
    }
    return queueAfter(asHappened([...conversations.values()].flatMap(({ changes }) => changes))).queue;
  }

  return {
    noteConversation(agentId, token, payload) {
      const sessionId = wordOf(payload.session_id);
      const file = wordOf(payload.transcript_path);
      if (!sessionId || !file) return;
      const known = launches.get(agentId);
      const launch = known?.token === token ? known : begin(token, sessionId, file);
      launches.set(agentId, launch);
      // A new conversation, or one that moved along with its agent, is read from its beginning.
      if (launch.conversations.get(sessionId)?.file !== file)
        launch.conversations.set(sessionId, { file, at: launch.since, bytes: 0, changes: [] });
      const { hook_event_name: hook, agent_id: subagent } = payload;
      if (hook && hook !== "UserPromptSubmit" && !subagent) launch.turn = wordOf(payload.prompt_id);
    },
    promptArrives(agentId, payload) {
      const launch = launches.get(agentId);
      const turn = wordOf(payload.prompt_id);
      if (!launch) return { isQueued: false, done() {} };
      // A prompt that begins a turn has an id of its own.
      const isQueued = turn !== undefined && turn === launch.turn;
      launch.turn = turn;
      launch.arriving++;
      return {
        isQueued,
        done() {
          launch.arriving--;
          if (isQueued) launch.arrivedAt = steadyNow();
        },
      };
    },
    async anotherFollows(agentId) {
      const launch = launches.get(agentId);
      if (!launch) return false;
      const isLate = () => launch.arriving > 0 || steadyNow() - launch.arrivedAt < LATE_MS;
      if (!(await queueOf(launch)).length && !isLate()) return false;
      // The queued message may have gone into the turn just now.
      do await pause(LATE_MS);
      while (isLate());
      // A command that is done on the spot begins no turn, and any other reports its own.
      return (await queueOf(launch)).some((text) => !isCommand(text));
    },
  };
}
