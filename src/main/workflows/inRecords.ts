import type { AgentRecord } from "../../shared/agents";
import type { Records } from "../agents/crew/records";
import { quietly } from "../base/saving";

/** One value for each agent; a `Map` will do where nothing has to outlive the app. */
export interface Kept<Value> {
  get(agentId: string): Value | undefined;
  set(agentId: string, value: Value): void;
  delete(agentId: string): void;
  values(): Iterable<Value>;
}

type Fields = Required<Pick<AgentRecord, "held" | "letLand" | "letThrough" | "askedCodes">>;

/** What lies in that field of the agents' records: it outlives the app, and goes with its agent. */
export function inRecords<Name extends keyof Fields>(
  { all, byId, persist }: Pick<Records, "all" | "byId" | "persist">,
  field: Name,
): Kept<Fields[Name]> {
  function put(agentId: string, value?: Fields[Name]): void {
    const agent = byId(agentId);
    if (!agent || agent[field] === value) return;
    Object.assign(agent, { [field]: value });
    quietly(persist);
  }
  return {
    get: (agentId) => byId(agentId)?.[field] as Fields[Name] | undefined,
    set: put,
    delete: (agentId) => put(agentId),
    values: () => all().flatMap((agent) => (agent[field] ? [agent[field]] : [])) as Fields[Name][],
  };
}
