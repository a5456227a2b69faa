// When the person is needed: notifications, the number at the app's icon, and a computer that stays awake.

import { type AgentActivity, type AgentRecord, isTurnOver } from "../../../shared/agents";
import { topOf } from "../../../shared/crew";
import { steadyNow } from "../../base/clock";
import { type Agent, doing } from "../agent";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import type { OpenWait } from "./waits";

type NoticeKind = "finished" | "waits" | "budget";

const NOTICE_FRESH_MS = 600_000;

export type Attention = ReturnType<typeof createAttention>;

type AttentionDeps = Pick<AgentsParts, "preferences" | "desktop" | "push"> & {
  /** Looks at all that waits for the person. */
  look(): OpenWait[];
};

export function createAttention({ preferences, desktop, push, look }: AttentionDeps, roster: Roster) {
  let last: { agentId: string; at: number } | undefined;
  let open: OpenWait[] = [];
  /** Those that the person was notified of. */
  let told = new Set<string>();
  let badge = 0;
  let awake: { stop(): void } | undefined;

  /** No window lists a subagent: the one at the top of its chain stands for it. */
  const listed = (record: AgentRecord) =>
    topOf(
      roster.all().map((agent) => agent.record),
      record,
    );

  function wanted(kind: NoticeKind): boolean {
    const { notifications } = preferences();
    if (desktop.hidden || notifications === "off") return false;
    if (notifications === "attention" && kind === "finished") return false;
    // In front of the window the person sees it happen; money they may miss.
    return kind === "budget" || !desktop.focused();
  }

  function notify(kind: NoticeKind, agentId: string, body: string) {
    const record = roster.byId(agentId)?.record;
    if (!record || !wanted(kind)) return;
    const title = `${record.name} · Quillmoor`;
    const onClick = () => desktop.comeForward(listed(record));
    desktop.notify({ title, body, silent: kind === "finished", onClick });
    last = { agentId, at: steadyNow() };
  }

  const saidOf = (waits: readonly OpenWait[]) => waits.map(({ key }) => key).join("\n");

  function lookAtWaits() {
    const before = open;
    open = look();
    if (saidOf(open) !== saidOf(before)) push("waits");
    const news = open.filter(({ key, quiet }) => !quiet && !told.has(key));
    told = new Set(open.flatMap(({ key, quiet }) => (quiet && !told.has(key) ? [] : key)));
    for (const { agentId, says } of news) notify("waits", agentId, says);
    const waiting = new Set(open.map(({ agentId }) => agentId)).size;
    if (waiting !== badge && !desktop.hidden) desktop.setBadge(waiting);
    badge = waiting;
  }

  return {
    notify,
    /** The agent's turn is over: the person hears that it waits for them, or that it finished. */
    turnOver({ record: { id } }: Agent, activity: AgentActivity) {
      lookAtWaits();
      const mine = open.filter(({ agentId }) => agentId === id);
      if (!mine[0]) return notify("finished", id, activity === "waiting" ? "Waiting for you." : "Finished its turn.");
      for (const { key } of mine) told.add(key);
      notify("waits", id, mine[0].says);
    },
    /** Looks again what waits for the person, and who works. */
    refresh() {
      lookAtWaits();
      const works = preferences().keepAwake && roster.running().some(({ turn }) => !isTurnOver(doing(turn)));
      if (works && !awake) awake = desktop.keepAwake("Agents are working.");
      if (works || !awake) return;
      awake.stop();
      awake = undefined;
    },
    /** What waits for the person, as it was last looked at. */
    waits: () => open.map(({ agentId, kind, subagentId, run }) => ({ agentId, kind, subagentId, run })),
    /** The agent of the last notification, while the person may still be on their way to it. */
    lastNotice() {
      if (!last || steadyNow() - last.at > NOTICE_FRESH_MS) return undefined;
      const record = roster.byId(last.agentId)?.record;
      return record && listed(record);
    },
  };
}
