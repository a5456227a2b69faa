// Keeps the office's subagents true to their own records: not every program says when one stops, or is woken again.
import type { SubagentInfo } from "../../shared/chat";
import type { AgentEvent } from "../../shared/events";
import { isOffices, resumedUnseen, staleInterns } from "../../shared/subagents";
import { agentOf, useTeam } from "./agents";
import { openSubagent } from "./besideChat";
import { fly } from "./mail";
import { subagentsNow, subagentsOf } from "./subagentRecords";
import { foldNow, useWorld } from "./world";

const CHECK_MS = 3000;
/** One that was brought back isn't sent away again at once, on a record that lags behind. */
const SETTLE_MS = 30_000;
const SHORT_ID = 6;

/** Whom a message names: by the whole id, or by one that begins like it and is long enough. */
export function addressee(target: string, records: readonly SubagentInfo[]): SubagentInfo | undefined {
  const whole = records.find(({ agentId }) => agentId === target);
  if (whole || target.length < SHORT_ID) return whole;
  return records.find(({ agentId }) => agentId.startsWith(target) || target.startsWith(agentId));
}

const shownOf = (agentId: string) => [...(useWorld.getState().world.get(agentId)?.interns.keys() ?? [])];

/** `hear` gets every agent event. */
export function watchSubagents(): { hear(event: AgentEvent): void; stop(): void } {
  const away = new Map<string, number>();
  /** The agents that those sent away belong to. */
  const bereft = new Set<string>();
  const back = new Map<string, number>();

  const sessionOf = (agentId: string) =>
    useWorld.getState().world.get(agentId)?.sessionId ?? agentOf(agentId)?.sessionId ?? "";

  function left(agentId: string, subagentId: string): void {
    away.set(subagentId, Date.now());
    bereft.add(agentId);
  }
  function sendAway(agentId: string, subagentId: string): void {
    left(agentId, subagentId);
    foldNow({ type: "subagent-stop", agentId, sessionId: sessionOf(agentId), subagentId });
  }
  function bringBack(agentId: string, { agentId: subagentId, type }: SubagentInfo): void {
    back.set(subagentId, Date.now());
    foldNow({ type: "subagent-start", agentId, sessionId: sessionOf(agentId), subagentId, subagentType: type });
  }

  async function check(agentId: string): Promise<void> {
    if (!shownOf(agentId).length && !bereft.has(agentId)) return;
    const known = await subagentsOf(agentId);
    const now = Date.now();
    const shown = shownOf(agentId);
    for (const id of staleInterns(shown, known, now)) if (now - (back.get(id) ?? 0) >= SETTLE_MS) sendAway(agentId, id);
    for (const record of resumedUnseen(known, shown, away, now)) bringBack(agentId, record);
  }

  async function message(agentId: string, target: string): Promise<void> {
    const record = addressee(target, await subagentsOf(agentId));
    if (!record) return;
    if (shownOf(agentId).includes(record.agentId)) return fly(agentId, `${agentId}/${record.agentId}`);
    bringBack(agentId, record);
    fly(agentId, null);
  }

  /** One that the office started has no other place where the person could follow it. */
  async function follow(agentId: string, subagentId: string): Promise<void> {
    const record = (await subagentsNow(agentId)).find((one) => one.agentId === subagentId);
    if (record && isOffices(record)) openSubagent(agentId, subagentId);
  }

  const timer = setInterval(() => {
    for (const { id } of useTeam.getState().all) void check(id);
  }, CHECK_MS);
  return {
    hear(event) {
      // A window that opens late is told again of those that are there, and with it all others.
      if (event.type === "subagent-start" && !shownOf(event.agentId).includes(event.subagentId)) {
        void follow(event.agentId, event.subagentId);
      }
      if (event.type === "subagent-stop") left(event.agentId, event.subagentId);
      if (event.type === "activity" && !event.subagentId && event.tool === "SendMessage" && event.target)
        void message(event.agentId, event.target);
    },
    stop: () => clearInterval(timer),
  };
}
