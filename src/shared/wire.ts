// How a page and the main process talk over one socket: the frames, and the peer that both sides run.

/** A frame is text, or binary when byte arrays travel in it. */
export type Frame = string | Uint8Array<ArrayBuffer>;

type Message =
  | { kind: "ask"; id: number; channel: string; args: unknown[]; absent?: number[] }
  | { kind: "tell"; channel: string; args: unknown[]; absent?: number[] }
  | { kind: "answer"; id: number; value?: unknown }
  | { kind: "failure"; id: number; message: string };

const BYTES = "\u0001bytes:";
const TEXT = "\u0001text:";

/** Plain data as JSON. Byte arrays stand behind it as they are: a length, the JSON, then each array with its length. */
export function encode(value: unknown): Frame {
  if (!holdsBytes(value)) return JSON.stringify(value);
  const parts: Uint8Array[] = [];
  const json = JSON.stringify(value, (_key, item: unknown) => {
    if (item instanceof Uint8Array) return BYTES + (parts.push(item) - 1);
    return typeof item === "string" && item.startsWith("\u0001") ? TEXT + item : item;
  });
  parts.unshift(new TextEncoder().encode(json));
  const frame = new Uint8Array(parts.reduce((sum, part) => sum + 4 + part.length, 0));
  const view = new DataView(frame.buffer);
  let at = 0;
  for (const part of parts) {
    view.setUint32(at, part.length);
    frame.set(part, at + 4);
    at += 4 + part.length;
  }
  return frame;
}

export function decode(frame: Frame): unknown {
  if (typeof frame === "string") return JSON.parse(frame);
  const view = new DataView(frame.buffer, frame.byteOffset, frame.byteLength);
  const parts: Uint8Array[] = [];
  for (let at = 0; at < frame.length; ) {
    const end = at + 4 + view.getUint32(at);
    if (end > frame.length) throw new Error("A frame ended early.");
    parts.push(frame.slice(at + 4, end));
    at = end;
  }
  return JSON.parse(new TextDecoder().decode(parts[0]), (_key, item: unknown) => {
    if (typeof item !== "string" || !item.startsWith("\u0001")) return item;
    return item.startsWith(BYTES) ? parts[Number(item.slice(BYTES.length)) + 1] : item.slice(TEXT.length);
  });
}

function holdsBytes(value: unknown): boolean {
  if (typeof value !== "object" || value === null) return false;
  if (value instanceof Uint8Array) return true;
  if (Array.isArray(value)) return value.some(holdsBytes);
  for (const key in value) if (holdsBytes((value as Record<string, unknown>)[key])) return true;
  return false;
}

interface PeerDeps {
  send(frame: Frame): void;
  /** Answers the other side's request; what it throws reaches the other side as that message. */
  onAsk(channel: string, args: unknown[]): unknown;
  onTell(channel: string, args: unknown[]): void;
}

export type Peer = ReturnType<typeof createPeer>;

export function createPeer(deps: PeerDeps) {
  const open = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  let last = 0;
  let dropped: string | undefined;
  const send = (message: Message) => {
    if (dropped === undefined) deps.send(encode(message));
  };

  async function answer(id: number, channel: string, args: unknown[]) {
    try {
      const value = await deps.onAsk(channel, args);
      send({ kind: "answer", id, value });
    } catch (error) {
      send({ kind: "failure", id, message: error instanceof Error ? error.message : String(error) });
    }
  }

  return {
    /** Fails with the other side's message, and with `reason` once the line is dropped. */
    ask(channel: string, args: unknown[]) {
      if (dropped !== undefined) return Promise.reject(new Error(dropped));
      const id = ++last;
      return new Promise((resolve, reject) => {
        open.set(id, { resolve, reject });
        try {
          send({ kind: "ask", id, channel, ...pack(args) });
        } catch (error) {
          open.delete(id);
          reject(error);
        }
      });
    },
    tell: (channel: string, args: unknown[]) => send({ kind: "tell", channel, ...pack(args) }),
    receive(frame: Frame) {
      const message = decode(frame) as Message;
      switch (message.kind) {
        case "ask":
          void answer(message.id, message.channel, unpack(message));
          break;
        case "tell":
          deps.onTell(message.channel, unpack(message));
          break;
        case "answer":
          open.get(message.id)?.resolve(message.value);
          open.delete(message.id);
          break;
        case "failure":
          open.get(message.id)?.reject(new Error(message.message));
          open.delete(message.id);
          break;
        default:
          message satisfies never;
      }
    },
    /** The line is gone: open requests fail, late answers are thrown away. */
    drop(reason: string) {
      dropped ??= reason;
      for (const { reject } of open.values()) reject(new Error(reason));
      open.clear();
    },
  };
}

/** JSON has no `undefined`; an argument left out must arrive as left out, not as null. */
function pack(args: unknown[]): { args: unknown[]; absent?: number[] } {
  const absent: number[] = [];
  for (let i = 0; i < args.length; i++) if (args[i] === undefined) absent.push(i);
  return absent.length ? { args, absent } : { args };
}

function unpack({ args, absent }: { args: unknown[]; absent?: number[] }): unknown[] {
  for (const i of absent ?? []) args[i] = undefined;
  return args;
}
