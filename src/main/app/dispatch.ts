import type { News } from "../../bridge/kinds";
import { type Asker, type Handlers, type Push, table } from "../../bridge/table";
import type { DesktopWindow } from "../../desktop";
import { systemWords } from "../../shared/failure";
import { Refusal } from "../../shared/refusal";
import { watched } from "../base/watched";

export interface Dispatch {
  /** Adds a domain's part of the table; each channel has one handler. */
  handle(part: Handlers): void;
  /** Everything that can be handled is: requests that came before are answered now. */
  open(): void;
  /** Answers a page's request, with the handler's answer or its failure. */
  answer(asker: Asker, channel: string, args: unknown[]): Promise<unknown>;
  /** Hands on a page's one-way message; nothing of it ever goes back. */
  hear(asker: Asker, channel: string, args: unknown[]): void;
  /** Hears what a request has changed for all windows, before its answer goes back. */
  onChange(tell: (news: News) => void): void;
}

const channels = new Map<string, (typeof table)[keyof typeof table]>(Object.entries(table));

const textIn = (given: unknown) => (typeof given === "string" ? given : undefined);

export function createDispatch(): Dispatch {
  const handlers = new Map<string, (asker: Asker, ...args: unknown[]) => unknown>();
  let tell = (_news: News) => {};
  let begin = () => {};
  let beginning: Promise<void> | undefined = new Promise((resolve) => {
    begin = resolve;
  });

  async function answer(asker: Asker, channel: string, args: unknown[]) {
    // Afterwards nothing waits: a typed key goes on at once.
    if (beginning) await beginning;
    const handler = handlers.get(channel);
    if (!handler) throw new Refusal("Quillmoor can't do this yet.");
    try {
      const { changes, getsTexts } = channels.get(channel) ?? {};
      const answer = await handler(asker, ...(getsTexts ? args.map(textIn) : args));
      if (changes) tell(changes);
      return answer;
    } catch (error) {
      if (error instanceof Refusal) throw error;
      console.error(`${channel}:`, error);
      const words = systemWords(error);
      throw words ? new Refusal(words) : error;
    }
  }

  return {
    handle(part) {
      for (const [channel, handler] of Object.entries(part)) {
        if (handlers.has(channel)) throw new Error(`${channel} is handled twice.`);
        handlers.set(channel, watched(channel, handler as (asker: Asker, ...args: unknown[]) => unknown));
      }
    },
    open() {
      beginning = undefined;
      begin();
    },
    answer,
    onChange: (listener) => {
      tell = listener;
    },
    hear: (asker, channel, args) => void answer(asker, channel, args).catch(() => {}),
  };
}

interface Pushing {
  /** Says something to every main window, in the order they were opened. */
  push: Push;
  /** Settles once every window has all that was said to it until now. */
  taken(): Promise<unknown>;
  /** Runs `clear` before each push that tells of changed workflows or landings: a remembered answer must not outlive them. */
  dropWhenChanged(clear: () => void): void;
}

type Hearer = Pick<DesktopWindow, "push" | "taken">;

export function createPushing(windows: () => Hearer[]): Pushing {
  const clears: (() => void)[] = [];
  return {
    push(channel, ...args) {
      if (channel === "workflows" || channel === "landing") for (const clear of clears) clear();
      for (const window of windows()) window.push(channel, ...args);
    },
    taken: () => Promise.all(windows().map((window) => window.taken())),
    dropWhenChanged: (clear) => void clears.push(clear),
  };
}
