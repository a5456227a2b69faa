// The page's end of the wire. The desktop leaves a hook in the page before its first script runs.
import { createNews } from "./news";
import { createOutbox, type Greeting, isGreeting, type Outbox, type Welcome } from "./outbox";
import { createPeer, type Frame, type Peer } from "./wire";

/** Where the hook stands in the page's global scope until `openLine` takes it. */
export const HOOK = "__desktopHook";

const OPEN = 1;

interface Socket {
  readonly readyState: number;
  binaryType: string;
  onopen: unknown;
  onmessage: unknown;
  onclose: unknown;
  send(frame: Frame): void;
}

export interface PageHook {
  /** A socket to the main process that nobody has used, already told who the page is. It may be open. */
  connect(): Socket;
  pathOf(file: object): Promise<string>;
}

export type PageLine = ReturnType<typeof openLine>;

const LOST = "The connection to the app was lost.";
const RETRY_MS = 300;
/** The page hears it from its own line: the connection was gone for so long that what the main process told is lost. */
const BACK = "reconnected";

/**
 * Connects the page with the main process, and again whenever the connection breaks, as when the computer sleeps: then
 * both go on where they were.
 */
export function openLine(scope: object = globalThis) {
  const given = (scope as { [HOOK]?: PageHook })[HOOK];
  if (!given) throw new Error("This page works only in the app's own window.");
  const hook = given;
  delete (scope as { [HOOK]?: PageHook })[HOOK];

  const news = createNews<Record<string, (...args: never[]) => void>>();
  const answers = new Map<string, (...args: never[]) => unknown>();
  /** The one that carries frames now. */
  let socket: Socket | undefined;
  /** Never used again for a line that begins anew: the main process could take it for the old one. */
  let name: string;
  let greeted: boolean;
  let sent: Outbox;
  let got: number;
  let peer: Peer;

  const tell = (channel: string, args: unknown[]) => news.tell(channel, ...(args as never[]));

  function begin(): void {
    const box = createOutbox();
    name = Math.random().toString(36).slice(2);
    greeted = false;
    sent = box;
    got = 0;
    peer = createPeer({
      send(frame) {
        box.add(frame);
        socket?.send(frame);
      },
      onAsk(channel, args) {
        const answer = answers.get(channel);
        if (!answer) throw new Error(`The page has no answer on ${channel}.`);
        return answer(...(args as never[]));
      },
      onTell: tell,
    });
  }

  function connect(): void {
    const next = hook.connect();
    next.binaryType = "arraybuffer";
    const goOn = (from: number) => {
      for (const frame of sent.after(from)) next.send(frame);
      socket = next;
    };
    const greet = () => {
      const greeting: Greeting = greeted ? [name, got, sent.gone] : [name];
      next.send(JSON.stringify(greeting));
      if (greeted) return;
      greeted = true;
      goOn(0);
    };
    next.onopen = greet;
    next.onmessage = ({ data }: { data: string | ArrayBuffer }) => {
      const frame = typeof data === "string" ? data : new Uint8Array(data);
      if (!isGreeting(frame)) {
        got++;
        peer.receive(frame);
        return;
      }
      const [from] = JSON.parse(frame) as Welcome;
      if (from !== undefined) return goOn(from);
      peer.drop(LOST);
      begin();
      greet();
      tell(BACK, []);
    };
    next.onclose = () => {
      socket = undefined;
      setTimeout(connect, RETRY_MS);
    };
    if (next.readyState === OPEN) greet();
  }
  begin();
  connect();

  return {
    ask: (channel: string, args: unknown[]) => peer.ask(channel, args),
    tell: (channel: string, args: unknown[]) => peer.tell(channel, args),
    hear: news.on,
    /** Answers what the main process asks this page on a channel (`DesktopWindow.ask`). */
    answer(channel: string, answer: (...args: never[]) => unknown) {
      answers.set(channel, answer);
      return () => {
        if (answers.get(channel) === answer) answers.delete(channel);
      };
    },
    /** The place on disk of a file that was dropped or chosen; empty when it has none. */
    pathOf: (file: object) => hook.pathOf(file),
  };
}
