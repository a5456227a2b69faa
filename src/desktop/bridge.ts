import type { WebSocket } from "ws";
import { createPeer, type Peer } from "../shared/wire";

const OPEN = 1;
const PAGE_GONE = "The page is gone.";

/** The main process's end of a window's wire. */
export interface Bridge {
  push(channel: string, args: unknown[]): void;
  ask(channel: string, args: unknown[]): Promise<unknown>;
  /** Settles once the browser has read all that was said to the page until now, or there is no page. */
  taken(): Promise<void>;
  /** The socket of the page that is there now; it takes the place of the page's before it. */
  connect(socket: WebSocket): void;
}

interface BridgeDeps {
  onRequest(channel: string, args: unknown[]): unknown;
  onSend(channel: string, args: unknown[]): void;
  log(message: string): void;
}

export function createBridge(deps: BridgeDeps): Bridge {
  let pings = 0;
  let line: { peer: Peer; socket: WebSocket } | undefined;

  function hangUp(): void {
    line?.peer.drop(PAGE_GONE);
    line?.socket.terminate();
    line = undefined;
  }

  return {
    push: (channel, args) => line?.peer.tell(channel, args),
    async ask(channel, args) {
      try {
        return await line?.peer.ask(channel, args);
      } catch (error) {
        if ((error as Error).message === PAGE_GONE) return undefined;
        throw error;
      }
    },
    taken: () =>
      new Promise((done) => {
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
    connect(socket) {
      hangUp();
      const peer = createPeer({
        send: (frame) => socket.send(frame),
        onAsk: deps.onRequest,
        onTell(channel, args) {
          try {
            deps.onSend(channel, args);
          } catch (error) {
            deps.log(`${channel}: ${(error as Error).message}`);
          }
        },
      });
      line = { peer, socket };
      socket.on("message", (data: Buffer<ArrayBuffer>, binary) => {
        try {
          peer.receive(binary ? new Uint8Array(data) : data.toString("utf8"));
        } catch (error) {
          deps.log(`A page sent what can't be read: ${(error as Error).message}`);
          socket.terminate();
        }
      });
      socket.on("error", () => {});
      socket.on("close", () => {
        peer.drop(PAGE_GONE);
        if (line?.socket === socket) line = undefined;
      });
    },
  };
}
