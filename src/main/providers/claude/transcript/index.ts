// The conversation as Claude Code keeps it. Nothing here fails toward its caller: what can't be read gives nothing.
import { readFileSync, statSync } from "node:fs";
import type { AgentRecord } from "../../../../shared/agents";
import { lastCompaction, shellLines } from "../../../../shared/said";
import { onTheClock } from "../../../base/clock";
import type { TranscriptReader } from "../../provider";
import { chosenIn } from "./choices";
import { keepYoung } from "./keepYoung";
import { keptWhileAsked } from "./kept";
import { openSessions } from "./openSessions";
import { forkOf, history, holds, newestIn } from "./pastSessions";
import { createPlaces } from "./places";
import { leftInQueue, messagesSince, takenOutOfQueue } from "./queue";
import { resumeBefore } from "./resumeBefore";
import { dropPromptSnapshots } from "./snapshots";
import { listSubagents, subagentFile, subagentReader } from "./subagents";
import { TranscriptTail } from "./tail";
import { wholeConversation } from "./whole";

/** A file this long holds more than what a program writes before the first message. */
const BEGUN_BYTES = 200_000;

/** A program that was killed at once leaves a file without a message: the next one finds no conversation there. */
function hasBegun(file: string): boolean {
  // A missing file gives undefined here instead of an error, and so counts as empty.
  const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
  // The order spares reading: a long file counts as begun by its size alone, and an empty one is
  // never opened. Only what lies between is read whole, so a short file with nothing but system
  // lines gives false.
  return size > BEGUN_BYTES || (size > 0 && /"type": ?"(?:user|assistant)"/.test(readFileSync(file, "utf8")));
}

/**
 * Each call makes its own places and its own three stores of readers, which the returned methods
 * share. The stores go by file path, so a view that asks again within the idle time gets the same
 * reader back, and calls it anew for the present state.
 */
export function createClaudeTranscript(): TranscriptReader {
  const places = createPlaces();
  const whole = keptWhileAsked((file) => wholeConversation(file));
  const ofSubagent = keptWhileAsked((file) => wholeConversation(file, { subagent: true }));
  const subagent = keptWhileAsked(subagentReader);

  return {
    exists: (agent) => hasBegun(places.fileOf(agent, true)),
    // A conversation may begin in another place than expected: its path is asked for again until then.
    follow: (agent, onItems) => {
      // The three values are taken out now: the tail goes on with them even if the agent's record
      // changes later.
      const { cwd, sessionId, configDir } = agent;
      return new TranscriptTail(() => places.fileOf({ cwd, sessionId, configDir }), onItems);
    },
    readAll: (agent) => whole(places.fileOf(agent))().catch(() => []),
    subagents: (agent) => listSubagents(places.fileOf(agent), (metaFile) => subagent(metaFile)()),
    // The id helps to make up a file's path, so one with a slash, a dot or nothing in it gives an
    // empty list before any path is built.
    subagentConversation: async (agent, id) =>
      /^[\w-]+$/.test(id) ? ofSubagent(subagentFile(places.fileOf(agent), id))().catch(() => []) : [],
    history,
    openSessions,
    holds,
    branchOf: (agent) => newestIn(places.fileOf(agent), "gitBranch"),
    modeOf: (agent) => newestIn(places.fileOf(agent), "permissionMode"),
    chosenIn,
    // The agent's own session joins those of the others in the set, since its own file is no fork
    // of itself.
    forkedSession: (agent, sinceMs, sessionsOfOthers) =>
      forkOf(places.fileOf(agent), places.foldersOf(agent), sinceMs, new Set([...sessionsOfOthers, agent.sessionId])),
    resumeBefore: (agent, id) => resumeBefore(places.fileOf(agent), id),
    forgetInstructions: (agent) => dropPromptSnapshots(places.fileOf(agent)),
    // The conversations may be several sessions of one agent. Each file is looked up with that
    // agent's record under another session id, and the rest of each entry goes along as the point
    // from which it counts.
    leftInQueue(agent, conversations) {
      const fileOf = (sessionId: string) => places.fileOf({ ...agent, sessionId });
      return leftInQueue(
        conversations.map(({ sessionId, ...since }) => ({ file: fileOf(sessionId), ...since })),
        commandsOf(agent),
      );
    },
    takenOutOfQueue: (agent, since) => takenOutOfQueue(places.fileOf(agent), since, commandsOf(agent)),
    messagesSince: (agent, since) => messagesSince(places.fileOf(agent), since),
    file: (agent) => places.fileOf(agent),
    keepYoung: (agent) => keepYoung(places.fileOf(agent), agent.configDir),
    // This is a size in bytes, not a number of messages, and 0 where there is no file yet.
    length: (agent) => statSync(places.fileOf(agent), { throwIfNoEntry: false })?.size ?? 0,
    noteFile: (_agent, sessionId, file) => places.note(sessionId, file),
  };
}

export const claudeTranscript = createClaudeTranscript();

function commandsOf({ said, shellTyped }: AgentRecord) {
  // Without a compaction the text is empty and the time starts from 0, so the callers get the same
  // shape either way.
  const { text = "", enteredAt = 0 } = lastCompaction(said) ?? {};
  return { shellLines: shellLines(said), shellTyped, compaction: { text, at: onTheClock(enteredAt) } };
}
