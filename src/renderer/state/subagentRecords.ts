// What an agent's subagents have come to. Cards, lists and the office ask for the same: one poll for each agent, and
// none while nobody looks.
import { useEffect } from "react";
import { create } from "zustand";
import { useShallow } from "zustand/react/shallow";
import type { SubagentInfo } from "../../shared/chat";
import { startClock, whileShown } from "../ui/clock";
import { qm } from "../ui/qm";

const ASK_MS = 1500;
/** What came so lately is good for everybody else who asks. */
const FRESH_MS = 1000;

interface Records {
  infos: readonly SubagentInfo[];
  /** When they were last asked for; 0 before the first answer. */
  at: number;
}

const NOTHING: Records = { infos: [], at: 0 };
const useStore = create<Readonly<Record<string, Records>>>(() => ({}));
const asked = new Map<string, Promise<readonly SubagentInfo[]>>();

/** A record that says the same stays the same object. */
const says = ({ updatedAt, endedAt, done, stopped, calls, result, model }: SubagentInfo) =>
  [updatedAt, endedAt, done, stopped, calls.length, result.length, model].join();

function hold(agentId: string, infos: readonly SubagentInfo[]): readonly SubagentInfo[] {
  const before = new Map(useStore.getState()[agentId]?.infos.map((info) => [info.agentId, info]));
  const kept = infos.map((info) => {
    const known = before.get(info.agentId);
    return known && says(known) === says(info) ? known : info;
  });
  useStore.setState({ [agentId]: { infos: kept, at: performance.now() } });
  return kept;
}

/** As they are now, or were a moment ago; what was known when the request fails. */
export function subagentsOf(agentId: string): Promise<readonly SubagentInfo[]> {
  const { infos, at } = useStore.getState()[agentId] ?? NOTHING;
  return at > 0 && performance.now() - at < FRESH_MS ? Promise.resolve(infos) : ask(agentId);
}

/** With one that has just begun: an answer from a moment ago doesn't know it. */
export async function subagentsNow(agentId: string): Promise<readonly SubagentInfo[]> {
  await asked.get(agentId);
  return ask(agentId);
}

function ask(agentId: string): Promise<readonly SubagentInfo[]> {
  const under = asked.get(agentId);
  if (under) return under;
  const { infos } = useStore.getState()[agentId] ?? NOTHING;
  const asking = qm
    .subagents(agentId)
    .then(
      (found) => hold(agentId, found),
      () => infos,
    )
    .finally(() => asked.delete(agentId));
  asked.set(agentId, asking);
  return asking;
}

/** Asks for them once, and with `on` again and again while `isSeen`. */
export function useSubagentPoll(agentId: string, on: boolean, isSeen?: () => boolean): void {
  useEffect(() => {
    if (isSeen?.() ?? true) void subagentsOf(agentId);
    if (!on) return;
    return startClock(() => (isSeen?.() ?? true) && void subagentsOf(agentId), whileShown, ASK_MS);
  }, [agentId, on, isSeen]);
}

const NOBODY: readonly SubagentInfo[] = [];

/** The subagents of several agents, in the order of their ids, asked for again and again. */
export function useAllSubagents(agentIds: readonly string[]): readonly (readonly SubagentInfo[])[] {
  const all = agentIds.join("\n");
  useEffect(() => {
    const ask = () => {
      for (const id of all.split("\n")) if (id) void subagentsOf(id);
    };
    ask();
    return startClock(ask, whileShown, ASK_MS);
  }, [all]);
  return useStore(useShallow((records) => agentIds.map((id) => records[id]?.infos ?? NOBODY)));
}

/** What `pick` makes of the records; a list of the same things draws nothing anew. */
export const useSubagentRecords = <Picked>(
  agentId: string,
  pick: (infos: readonly SubagentInfo[], known: boolean) => Picked,
): Picked =>
  useStore(
    useShallow((all) => {
      const { infos, at } = all[agentId] ?? NOTHING;
      return pick(infos, at > 0);
    }),
  );
