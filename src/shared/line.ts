// The page's end of the wire. The desktop leaves a hook in the page before its first script runs.
import { createNews } from "./news";
import { createPeer, type Frame, type Peer } from "./wire";

/** Where the hook stands in the page's global scope until `openLine` takes it. */
export const HOOK = "__desktopHook";

interface Socket {
  binaryType: string;
  onopen: unknown;
  onmessage: unknown;
  onclose: unknown;
  send(frame: Frame): void;
}

export interface PageHook {
  /** A new socket to the main process, already told who the page is. */
  connect(): Socket;
  pathOf(file: object): Promise<string>;
}

export interface PageLine {
  ask(channel: string, args: unknown[]): Promise<unknown>;
  tell(channel: string, args: unknown[]): void;
  hear(channel: string, listener: (...args: never[]) => void): () => void;
  /** Answers what the main process asks this page on a channel (`DesktopWindow.ask`). */
  answer(channel: string, answer: (...args: never[]) => unknown): () => void;
  /** The place on disk of a file that was dropped or chosen; empty when it has none. */
  pathOf(file: object): Promise<string>;
}

const LOST = "The connection to the app was lost.";
const RETRY_MS = 300;
/** The page hears it from its own line: what the main process told while there was no connection has gone by. */
const BACK = "reconnected";

/** Connects the page with the main process, and again whenever the connection breaks. */
export function openLine(scope: object = globalThis): PageLine {
  const hook = (scope as { [HOOK]?: PageHook })[HOOK];
  if (!hook) throw new Error("This page works only in the app's own window.");
  delete (scope as { [HOOK]?: PageHook })[HOOK];

  const news = createNews<Record<string, (...args: never[]) => void>>();
  const answers = new Map<string, (...args: never[]) => unknown>();
  let peer: Peer;

  const tell = (channel: string, args: unknown[]) => news.tell(channel, ...(args as never[]));

  const connect = (again = false) => {
    const socket = hook.connect();
    socket.binaryType = "arraybuffer";
    let waiting: Frame[] | undefined = [];
    const mine = createPeer({
      send: (frame) => (waiting ? void waiting.push(frame) : socket.send(frame)),
      onAsk(channel, args) {
        const answer = answers.get(channel);
        if (!answer) throw new Error(`The page has no answer on ${channel}.`);
        return answer(...(args as never[]));
      },
      onTell: tell,
    });
    peer = mine;
    socket.onopen = () => {
      for (const frame of waiting ?? []) socket.send(frame);
      waiting = undefined;
      if (again) tell(BACK, []);
    };
    socket.onmessage = ({ data }: { data: string | ArrayBuffer }) =>
      mine.receive(typeof data === "string" ? data : new Uint8Array(data));
    socket.onclose = () => {
      mine.drop(LOST);
      setTimeout(connect, RETRY_MS, true);
    };
  };
  connect();

  return {
    ask: (channel, args) => peer.ask(channel, args),
    tell: (channel, args) => peer.tell(channel, args),
    hear: news.on,
    answer(channel, answer) {
      answers.set(channel, answer);
      return () => {
        if (answers.get(channel) === answer) answers.delete(channel);
      };
    },
    pathOf: (file) => hook.pathOf(file),
  };
}
