import type { AgentRecord } from "../../../shared/agents";
import { inTurn } from "../../../shared/inTurn";
import { KeptOutput } from "../../base/keptOutput";
import { quietly } from "../../base/saving";
import type { Agent } from "../agent";
import { createBills } from "../doing/bills";
import type { Stint } from "../program/stint";
import { createJournal } from "../talk/said";
import type { Records } from "./records";

export type RunningAgent = Agent & { stint: Stint };
export const isRunning = (agent: Agent): agent is RunningAgent => agent.stint !== undefined;

/** Every agent the app has, in the order they were hired. */
export type Roster = ReturnType<typeof createRoster>;

/** `changed` hears of whoever comes, goes, or is changed by the person. */
export function createRoster(records: Records, changed: () => void = () => {}) {
  const agents = new Map<string, Agent>();
  const know = (record: AgentRecord): Agent => {
    const agent: Agent = {
      record,
      relaunch: false,
      changes: [],
      leaving: false,
      output: new KeptOutput(),
      inTurn: inTurn(),
      journal: createJournal(record.said, (said) => {
        record.said = said;
        quietly(records.persist);
      }),
      renewedAt: 0,
      views: 0,
      remote: { state: "off" },
      turn: {
        since: 0,
        busyAt: 0,
        clock: { total: record.workedMs ?? 0, since: null },
        asked: [],
        cost: 0,
        exact: false,
        seenRequests: new Set(),
        bills: createBills(),
      },
    };
    agents.set(record.id, agent);
    return agent;
  };
  for (const record of records.all()) know(record);
  return {
    all: () => [...agents.values()],
    byId: (id: string) => agents.get(id),
    /** Those whose program runs, in the order their programs were started. */
    running: () => [...agents.values()].filter(isRunning).sort((a, b) => a.stint.startedAt - b.stint.startedAt),
    add(record: AgentRecord) {
      records.add(record);
      const agent = know(record);
      changed();
      return agent;
    },
    drop(id: string) {
      records.drop(id);
      agents.delete(id);
      changed();
    },
    /** Changes an agent's record as the person asked; what can't be saved doesn't take effect. */
    change(agent: Agent, patch: Partial<AgentRecord>) {
      records.change(agent.record, patch);
      changed();
    },
    /** Saves what a program reported: a full disk must not keep that from the windows. */
    persistNews: () => quietly(records.persist),
    touch: (agent: Agent) => records.touch(agent.record),
  };
}
