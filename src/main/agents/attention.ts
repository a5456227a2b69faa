// When the person is needed: notifications, the number at the app's icon, and a computer that stays awake.

import type { AgentRecord } from "../../shared/agents";
import { steadyNow } from "../base/clock";
import { type Agent, delegates, seemsAtRest } from "./agent";
import type { AgentsParts } from "./deps";
import { topOf } from "./family";
import type { Roster } from "./roster";

export type NoticeKind = "finished" | "decision" | "permission" | "trust" | "budget";

const NOTICE_FRESH_MS = 600_000;

export interface Attention {
  notify(kind: NoticeKind, agent: Agent, body: string): void;
  /** Counts again what waits for the person, and who works. */
  refresh(): void;
  /** The agent of the last notification, while the person may still be on their way to it. */
  lastNotice(): AgentRecord | undefined;
}

type AttentionDeps = Pick<AgentsParts, "preferences" | "desktop"> & {
  /** How many permission requests are held. */
  held(): number;
};

export function createAttention({ preferences, desktop, held }: AttentionDeps, roster: Roster): Attention {
  let last: { agent: Agent; at: number } | undefined;
  let badge = 0;
  let awake: { stop(): void } | undefined;

  /** No window lists a subagent: the one at the top of its chain stands for it. */
  const listed = ({ record }: Agent) =>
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

  return {
    notify(kind, agent, body) {
      if (!wanted(kind)) return;
      const title = `${agent.record.name} · Quillmoor`;
      const onClick = () => desktop.comeForward(listed(agent));
      desktop.notify({ title, body, silent: kind === "finished", onClick });
      last = { agent, at: steadyNow() };
    },
    refresh() {
      const running = roster.running();
      const open = ({ stint: { prompts } }: (typeof running)[number]) =>
        Number(prompts.trust !== undefined) + Number(prompts.plan !== undefined) + Number(prompts.question);
      const waiting = running.reduce((sum, agent) => sum + open(agent), held());
      if (waiting !== badge && !desktop.hidden) desktop.setBadge(waiting);
      badge = waiting;

      const works = preferences().keepAwake && running.some((agent) => !seemsAtRest(agent) || delegates(agent));
      if (works && !awake) awake = desktop.keepAwake("Agents are working.");
      if (works || !awake) return;
      awake.stop();
      awake = undefined;
    },
    lastNotice() {
      if (!last || steadyNow() - last.at > NOTICE_FRESH_MS) return undefined;
      return roster.byId(listed(last.agent).id)?.record;
    },
  };
}
