import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping";
import { createNews } from "../shared/news";
import type { Off } from "./types";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** One conversation with the browser: with itself, or with one of its pages and frames. */
export interface Session {
  readonly id: string | undefined;
  send<M extends keyof Commands>(method: M, ...params: Commands[M]["paramsType"]): Promise<Commands[M]["returnType"]>;
  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): Off;
  /**
   * The answer as JSON that nobody has read: for those who only pass it on. `take` gets it before anybody hears the
   * events behind it.
   */
  relay(method: string, params: object, take: (answer: Buffer) => void): Promise<void>;
  /** Hears every event of this conversation. */
  onAny(listener: (event: string, params: unknown) => void): Off;
}

export interface Connection extends Session {
  /** The conversation that `Target.attachedToTarget` names. */
  session(id: string): Session;
  /** Resolves when the browser has closed its end. */
  readonly ended: Promise<void>;
}

interface Incoming {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  session?: string;
  /** Wants the answer unread. */
  take?: (answer: Buffer) => void;
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** Those who hear the events of one conversation. */
const createHearers = () => ({
  one: createNews<Record<string, (params: never) => void>>(),
  any: createNews<{ event(name: string, params: unknown): void }>(),
});

/** Has the browser attach to all that comes of that kind. It stands still until it is let go. */
export const attachToAll = (session: Session, type: "page" | "iframe") =>
  session.send("Target.setAutoAttach", {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type }],
  });

/** Nobody is left to answer: the page was closed, or the browser ended. */
export class Gone extends Error {
  constructor() {
    super("The browser page is gone.");
  }
}

/** For `catch`, where it doesn't matter that nobody is left. */
export function unlessGone(error: unknown): void {
  if (!(error instanceof Gone)) throw error;
}

/** The browser's debugging pipe: JSON messages, each ended by a zero byte. */
export function connectPipe(input: Writable, output: Readable): Connection {
  const waiting = new Map<number, Waiting>();
  const hearers = new Map<string | undefined, ReturnType<typeof createHearers>>();
  let last = 0;
  let open = true;

  function ask(session: string | undefined, method: string, params: unknown, take?: Waiting["take"]): Promise<unknown> {
    if (!open) return Promise.reject(new Gone());
    const number = ++last;
    return new Promise((resolve, reject) => {
      waiting.set(number, { session, take, resolve, reject });
      input.write(`${JSON.stringify({ id: number, method, params, sessionId: session })}\0`);
    });
  }

  function hearersOf(id: string | undefined) {
    const known = hearers.get(id) ?? createHearers();
    hearers.set(id, known);
    return known;
  }

  const make = (id: string | undefined): Session => ({
    id,
    send: (method, ...params) => ask(id, method, params[0]) as never,
    relay: async (method, params, take) => void (await ask(id, method, params, take)),
    on: (event, listener) => hearersOf(id).one.on(event, listener),
    onAny: (listener) => hearersOf(id).any.on("event", listener),
  });

  function drop(session: string): void {
    for (const [number, one] of waiting) {
      if (one.session !== session) continue;
      waiting.delete(number);
      one.reject(new Gone());
    }
    hearers.delete(session);
  }

  function receive(message: Incoming): void {
    if (message.id !== undefined) {
      const one = waiting.get(message.id);
      waiting.delete(message.id);
      if (message.error) one?.reject(new Error(message.error.message));
      else {
        one?.take?.(Buffer.from(JSON.stringify(message.result)));
        one?.resolve(message.result);
      }
      return;
    }
    const { sessionId, method = "", params } = message;
    const told = hearers.get(sessionId);
    told?.one.tell(method, params as never);
    told?.any.tell("event", method, params);
    if (method === "Target.detachedFromTarget") drop((params as { sessionId: string }).sessionId);
  }

  /** Gives an answer away unread, where that is wanted and it is in the browser's usual form. */
  function passOn(message: Buffer): boolean {
    const [begin, number] = /^\{"id":(\d+),"result":/.exec(message.toString("latin1", 0, 40)) ?? [];
    const one = waiting.get(Number(number));
    if (!begin || !one?.take) return false;
    const end = `,"sessionId":"${one.session}"}`;
    if (message.toString("latin1", message.length - end.length) !== end) return false;
    waiting.delete(Number(number));
    one.take(message.subarray(begin.length, message.length - end.length));
    one.resolve(undefined);
    return true;
  }

  // A picture comes in many chunks: they are joined once, at the zero byte.
  let parts: Buffer[] = [];
  output.on("data", (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end));
      const message = parts.length > 1 ? Buffer.concat(parts) : (parts[0] as Buffer);
      parts = [];
      start = end + 1;
      if (!passOn(message)) receive(JSON.parse(message.toString("utf8")));
    }
    if (start < chunk.length) parts.push(chunk.subarray(start));
  });

  const ended = new Promise<void>((resolve) => {
    const end = () => {
      open = false;
      for (const one of waiting.values()) one.reject(new Gone());
      waiting.clear();
      resolve();
    };
    output.on("close", end);
    output.on("error", end);
    // A write after the browser died; the closed output tells the same.
    input.on("error", end);
  });

  return { ...make(undefined), session: make, ended };
}
