// The agents' records: one ordered list in memory, written whole to agents.json after every change.
import type { AgentRecord } from "../../../shared/agents";
import { DEFAULT_PROVIDER } from "../../../shared/providers";
import { holds, readJson, writeJson } from "../../base/files";
import { keepDamaged, setAside } from "../../base/kept";
import { quietly } from "../../base/saving";
import { agentIn, fromOlder } from "./recordFields";

const TOUCH_SAVE_MS = 10_000;
const MAX_DEPTH = 20;

export type Records = ReturnType<typeof createRecords>;

export function createRecords(file: string, now: () => number = Date.now) {
  let list = withoutOrphans(loadAgents(file));
  const savedAt = new Map<string, number>();
  /** Writes the list; follows every other change of a record. */
  const persist = () => writeJson(file, list);
  const replace = (next: AgentRecord[]) => {
    writeJson(file, next);
    list = next;
  };
  return {
    /** In the order they were hired. */
    all: () => list,
    byId: (id: string) => list.find((record) => record.id === id),
    add: (record: AgentRecord) => replace([...list, record]),
    drop(id: string) {
      replace(list.filter((record) => record.id !== id));
      savedAt.delete(id);
    },
    /** Changes a record as the person asked; what can't be saved doesn't take effect. */
    change(record: AgentRecord, patch: Partial<AgentRecord>) {
      const before = Object.fromEntries(Object.keys(patch).map((key) => [key, record[key as keyof AgentRecord]]));
      Object.assign(record, patch);
      try {
        persist();
      } catch (error) {
        Object.assign(record, before);
        throw error;
      }
    },
    persist,
    /** The agent is in use now. */
    touch(record: AgentRecord) {
      record.activeAt = now();
      if (record.activeAt - (savedAt.get(record.id) ?? 0) <= TOUCH_SAVE_MS) return;
      savedAt.set(record.id, record.activeAt);
      // A full disk must not keep anyone from talking to an agent.
      quietly(persist);
    },
  };
}

/** What agents.json holds. What can't be read of it is kept beside it, so that nothing overwrites it. */
function loadAgents(file: string): AgentRecord[] {
  // A failure here ends the start: better no app than one that writes over the person's agents.
  const damaged = (_file: string, error: unknown) =>
    console.error(`agent store unreadable, moved to ${setAside(file, error)}:`, error);
  const list = readJson(file, damaged);
  if (list === undefined) return [];
  const agents = Array.isArray(list) ? list.flatMap((value) => agentIn(value) ?? []) : [];
  if (!Array.isArray(list) || (list.length > 0 && agents.length === 0)) {
    damaged(file, new Error(Array.isArray(list) ? "agents.json holds no agents" : "agents.json is not an array"));
    return [];
  }
  // The others go on; the next save leaves out what is damaged.
  if (!holds(agents, list)) keepDamaged(file);
  return agents.map((record) => fromOlder({ ...record, provider: record.provider ?? DEFAULT_PROVIDER }));
}

/** Leaves out subagents that have nobody to answer to. */
function withoutOrphans(list: readonly AgentRecord[]): AgentRecord[] {
  const byId = new Map(list.map((record) => [record.id, record]));
  return list.filter((record) => {
    let at: AgentRecord | undefined = record;
    for (let depth = 0; at?.parent && depth <= MAX_DEPTH; depth++) at = byId.get(at.parent);
    return at !== undefined && !at.parent;
  });
}
