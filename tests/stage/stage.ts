// A made-up main process for the page: scenes answer its requests and send it pushes.
import type { ReactNode } from "react";
import type { Line } from "../../src/bridge/qm";
import type { Answer, Args, AskChannel, PushChannel, TellChannel } from "../../src/bridge/table";
import type { Wait } from "../../src/shared/waits";

/** What stands behind the page's requests in a scene. A channel nobody answers refuses, as in the app. */
export type Answers = {
  [C in AskChannel | TellChannel]?: (...args: Args<C>) => Answer<C> | Promise<Answer<C>>;
};

export interface Stage {
  line: Line;
  push<C extends PushChannel>(channel: C, ...args: Args<C>): void;
  /** Every request and one-way message so far: what a test looks at. */
  asked: { channel: string; args: unknown[] }[];
}

export interface Scene {
  answers?: Answers;
  /** Local storage the scene starts with. */
  memory?: Record<string, string>;
  view(): ReactNode;
  /** Runs once the view stands: pushes, timers. The page is ready when it has ended. */
  play?(stage: Stage): void | Promise<void>;
}

/** What the prompts that a scene pushes let wait for the person, as the main process would tell it. */
function createWaits() {
  const waits = new Map<string, Wait>();
  const set = (agentId: string, kind: Wait["kind"], on: boolean, id: string = kind, subagentId?: string) => {
    waits.delete(`${agentId} ${id}`);
    if (on) waits.set(`${agentId} ${id}`, { agentId, kind, subagentId });
  };
  const by: { [C in PushChannel]?: (...args: Args<C>) => void } = {
    permission: ({ id, agentId, subagentId, kind }) => set(agentId, kind ?? "permission", true, id, subagentId),
    "permission-settled": (id) => {
      for (const key of waits.keys()) if (key.endsWith(` ${id}`)) waits.delete(key);
    },
    "trust-prompt": (id, folder) => set(id, "trust", !!folder),
    "question-menu": (id, open) => set(id, "question", open),
    "plan-menu": (id, open) => set(id, "plan", open),
    "terminal-menu": (id, menu) => set(id, "menu", menu !== null),
  };
  return { now: () => [...waits.values()], by };
}

export function makeStage(given: Answers): Stage {
  const listeners = new Map<string, Set<(...args: never[]) => void>>();
  const asked: Stage["asked"] = [];
  const waits = createWaits();
  const answers: Answers = { "agents:waits": waits.now, ...given };
  const tell = (channel: string, args: readonly unknown[]) => {
    for (const listener of [...(listeners.get(channel) ?? [])]) listener(...(args as never[]));
  };
  const answer = async (channel: string, args: unknown[]) => {
    asked.push({ channel, args });
    const given = answers[channel as AskChannel] as ((...args: unknown[]) => unknown) | undefined;
    if (!given) throw new Error(`Nothing answers ${channel} on the stage.`);
    return given(...args);
  };
  return {
    asked,
    push(channel, ...args) {
      tell(channel, args);
      const wait = waits.by[channel] as ((...args: unknown[]) => void) | undefined;
      wait?.(...args);
      if (wait) tell("waits", []);
    },
    line: {
      ask: answer,
      tell: (channel, args) => void answer(channel, args).catch(() => {}),
      hear(channel, listener) {
        const all = listeners.get(channel) ?? new Set();
        listeners.set(channel, all.add(listener));
        return () => void all.delete(listener);
      },
      pathOf: async (file) => `/home/kim/${file.name}`,
    },
  };
}
