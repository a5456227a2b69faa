// A made-up main process for the page: scenes answer its requests and send it pushes.
import type { ReactNode } from "react";
import type { Line } from "../../src/bridge/qm";
import type { Answer, Args, AskChannel, PushChannel, TellChannel } from "../../src/bridge/table";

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

export function makeStage(answers: Answers): Stage {
  const listeners = new Map<string, Set<(...args: never[]) => void>>();
  const asked: Stage["asked"] = [];
  const answer = async (channel: string, args: unknown[]) => {
    asked.push({ channel, args });
    const given = answers[channel as AskChannel] as ((...args: unknown[]) => unknown) | undefined;
    if (!given) throw new Error(`Nothing answers ${channel} on the stage.`);
    return given(...args);
  };
  return {
    asked,
    push(channel, ...args) {
      for (const listener of [...(listeners.get(channel) ?? [])]) listener(...(args as unknown as never[]));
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
