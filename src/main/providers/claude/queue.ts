// Whether Claude Code goes on by itself when a turn ends. What is said to it while it works waits in its queue and then
// begins a turn that no hook tells of, or goes into the running one: only the conversation says which.
import { setTimeout as pause } from "node:timers/promises";
import type { QueueItem } from "../../../shared/chat";
import { asHappened, changeQueue, isCommand } from "../../../shared/queue";
import { steadyNow } from "../../base/clock";
import { GrowingFile, type Line } from "../../base/growingFile";
import { type Json, parseJson, recordOf, wordOf } from "./json";
import { itemsOf } from "./transcript/parse";

/** The program writes its lines that much late. */
export const LATE_MS = 250;

/** One of its conversations, and what that tells of the queue. */
interface Part {
  file: GrowingFile;
  changes: QueueItem[];
}

interface Talk {
  /** Of the program's launch: its queue ends with it. */
  token: string;
  /** By their sessions: the program takes its queue along into a new conversation. */
  parts: Map<string, Part>;
  /** What its program queued before that is nobody's any more. */
  since: number;
  /** The turn that the program last reported of. */
  turn?: string;
  /** Prompts on their way into the queue, and when the last of them went there. */
  coming: number;
  toldAt: number;
}

export interface Queues {
  /** Each report of an agent's own session tells where its conversation stands. */
  follow(agentId: string, token: string, payload: Json): void;
  /** A prompt comes, and is on its way into the queue until `done`; `waits` when it stands behind a running turn. */
  comes(agentId: string, payload: Json): { waits: boolean; done(): void };
  /** A turn ends, and its program waits for the answer: whether another one follows at once. */
  goesOn(agentId: string): Promise<boolean>;
}

export function createQueues(): Queues {
  const talks = new Map<string, Talk>();

  function open(token: string, sessionId: string, path: string): Talk {
    const file = new GrowingFile(path);
    file.look();
    file.offset = file.size;
    const parts = new Map([[sessionId, { file, changes: [] }]]);
    return { token, parts, since: Date.now(), coming: 0, toldAt: Number.NEGATIVE_INFINITY };
  }

  async function read({ parts, since }: Talk) {
    for (const { file, changes } of parts.values()) {
      const take = ({ text }: Line) => {
        if (!text.includes('"queue-operation"')) return;
        for (const item of itemsOf(recordOf(parseJson(text))))
          if (item.kind === "queue" && item.at >= since) changes.push(item);
      };
      await file.readOn(
        () => changes.splice(0),
        (lines) => lines.forEach(take),
      );
    }
  }

  function queueOf({ parts }: Talk): string[] {
    const queue: string[] = [];
    const changes = [...parts.values()].flatMap((part) => part.changes);
    for (const change of asHappened(changes)) changeQueue(queue, change);
    return queue;
  }

  return {
    follow(agentId, token, payload) {
      const sessionId = wordOf(payload.session_id);
      const path = wordOf(payload.transcript_path);
      if (!sessionId || !path) return;
      const known = talks.get(agentId);
      const talk = known?.token === token ? known : open(token, sessionId, path);
      talks.set(agentId, talk);
      // A new one, or it moved along with its agent: it is read from its beginning.
      if (talk.parts.get(sessionId)?.file.path !== path)
        talk.parts.set(sessionId, { file: new GrowingFile(path), changes: [] });
      const { hook_event_name: hook, agent_id: subagent } = payload;
      if (hook && hook !== "UserPromptSubmit" && !subagent) talk.turn = wordOf(payload.prompt_id);
    },
    comes(agentId, payload) {
      const talk = talks.get(agentId);
      const turn = wordOf(payload.prompt_id);
      if (!talk) return { waits: false, done() {} };
      // One that begins a turn has a name of its own.
      const waits = turn !== undefined && turn === talk.turn;
      talk.turn = turn;
      talk.coming++;
      return {
        waits,
        done() {
          talk.coming--;
          if (waits) talk.toldAt = steadyNow();
        },
      };
    },
    async goesOn(agentId) {
      const talk = talks.get(agentId);
      if (!talk) return false;
      try {
        await read(talk);
        const isLate = () => talk.coming > 0 || steadyNow() - talk.toldAt < LATE_MS;
        if (!queueOf(talk).length && !isLate()) return false;
        // It may have gone into the turn just now.
        do await pause(LATE_MS);
        while (isLate());
        await read(talk);
      } catch {
        // Nothing can be read there: then nothing is known to wait.
        return false;
      }
      // A command that is done on the spot begins no turn, and any other reports its own.
      return queueOf(talk).some((text) => !isCommand(text));
    },
  };
}
