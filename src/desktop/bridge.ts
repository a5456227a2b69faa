import type { WebSocket } from "ws";
import { createOutbox, type Greeting, isGreeting, type Outbox, type Welcome } from "../shared/outbox";
import { createPeer, type Frame, type Peer } from "../shared/wire";

const OPEN = 1;
const PAGE_GONE = "The page is gone.";
/** So long a page may be without a socket. In steps, since a computer that wakes up has missed but one of them. */
const STEP_MS = 5_000;
const STEPS = 60;

/** The main process's end of a window's wire. */
export type Bridge = ReturnType<typeof createBridge>;

interface Line {
  name: string;
  peer: Peer;
  sent: Outbox;
  got: number;
  socket: WebSocket;
  /** Its page is no more: no socket comes after this one. */
  over?: boolean;
  /** Runs while its socket is broken. */
  patience?: ReturnType<typeof setInterval>;
}

interface BridgeDeps {
  onRequest(channel: string, args: unknown[]): unknown;
  onSend(channel: string, args: unknown[]): void;
  log(message: string): void;
}

export function createBridge(deps: BridgeDeps) {
  let pings = 0;
  let line: Line | undefined;

  function hangUp(): void {
    clearInterval(line?.patience);
    line?.peer.drop(PAGE_GONE);
    line?.socket.terminate();
    line = undefined;
  }

  function begin(name: string, socket: WebSocket): void {
    hangUp();
    const sent = createOutbox();
    const peer = createPeer({
      send(frame) {
        sent.add(frame);
        if (mine.socket.readyState === OPEN) mine.socket.send(frame);
      },
      onAsk: deps.onRequest,
      onTell(channel, args) {
        try {
          deps.onSend(channel, args);
        } catch (error) {
          deps.log(`${channel}: ${(error as Error).message}`);
        }
      },
    });
    const mine: Line = { name, peer, sent, got: 0, socket };
    line = mine;
  }

  function greet(socket: WebSocket, [name, got, gone = 0]: Greeting): void {
    if (got === undefined) return void begin(name, socket);
    const welcome = (...words: Welcome) => socket.send(JSON.stringify(words));
    if (line?.name !== name || got < line.sent.gone || line.got < gone) return void welcome();
    clearInterval(line.patience);
    line.patience = undefined;
    line.socket.terminate();
    line.socket = socket;
    welcome(line.got);
    for (const frame of line.sent.after(got)) socket.send(frame);
  }

  function receive(socket: WebSocket, frame: Frame): void {
    if (isGreeting(frame)) greet(socket, JSON.parse(frame));
    // What an older socket still had comes again on the one that took its place.
    else if (line?.socket === socket) {
      line.got++;
      line.peer.receive(frame);
    }
  }

  function broken(socket: WebSocket): void {
    if (line?.socket !== socket) return;
    let steps = line.over ? STEPS : 0;
    const step = () => {
      if (steps++ === STEPS) hangUp();
    };
    line.patience = setInterval(step, STEP_MS);
    line.patience.unref();
    step();
  }

  return {
    push: (channel: string, args: unknown[]) => line?.peer.tell(channel, args),
    async ask(channel: string, args: unknown[]) {
      try {
        return await line?.peer.ask(channel, args);
      } catch (error) {
        if ((error as Error).message === PAGE_GONE) return undefined;
        throw error;
      }
    },
    /** Settles once the browser has read all that was said to the page until now, or there is no page. */
    taken: () =>
      new Promise<void>((done) => {
        const socket = line?.socket;
        if (socket?.readyState !== OPEN) return done();
        const mine = ++pings;
        const end = () => {
          socket.off("pong", onPong);
          socket.off("close", end);
          done();
        };
        const onPong = (data: Buffer) => {
          if (Number(data) >= mine) end();
        };
        socket.on("pong", onPong);
        socket.on("close", end);
        // Its answer comes after the browser has read everything before it.
        socket.ping(String(mine));
      }),
    /** A new socket, of the page that is there now or of one that takes its place. */
    connect(socket: WebSocket) {
      socket.on("message", (data: Buffer<ArrayBuffer>, binary) => {
        try {
          receive(socket, binary ? new Uint8Array(data) : data.toString("utf8"));
        } catch (error) {
          deps.log(`A page sent what can't be read: ${(error as Error).message}`);
          socket.terminate();
        }
      });
      socket.on("error", () => {});
      socket.on("close", () => broken(socket));
    },
    /** There is no page any more. What it said last may still be on its way. */
    gone() {
      if (line) line.over = true;
      if (line?.patience) hangUp();
    },
  };
}
