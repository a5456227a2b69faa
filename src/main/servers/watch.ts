// Notices the dev servers of agents, and follows whether they still answer.
import { connect } from "node:net";
import type { DevServer } from "../../shared/devServer";
import { steadyNow } from "../base/clock";
import { findLocalServers } from "./findServers";

/** So much of the last output is searched again: an address may come in two pieces. */
const TAIL = 160;
const KEPT_MS = 30_000;
/** A server may end and another agent's take its port between two looks. */
const OWNER_MS = 60_000;
const ANSWER_MS = 400;

interface Noted extends DevServer {
  /** When it last answered, or was noted. */
  lastAlive: number;
  /** It may be offered to the agent, as it was found at that time. */
  own: boolean;
  lookedAt: number;
}

interface ServerWatchDeps {
  /** Something accepts connections there. */
  answers?(port: number): Promise<boolean>;
  /** What answers there isn't another agent's, nor the app's. */
  isFor(agentId: string, port: number): Promise<boolean>;
  onChange(servers: Record<string, DevServer[]>): void;
  now?(): number;
}

function connects(host: string, port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ host, port });
    const end = (connected: boolean) => {
      socket.destroy();
      resolve(connected);
    };
    socket.setTimeout(ANSWER_MS, () => end(false));
    socket.once("connect", () => end(true));
    socket.once("error", () => end(false));
  });
}

export const isListening = async (port: number): Promise<boolean> =>
  (await Promise.all(["127.0.0.1", "::1"].map((host) => connects(host, port)))).includes(true);

export function createServerWatch(deps: ServerWatchDeps) {
  const { answers = isListening, isFor, onChange, now = steadyNow } = deps;
  const served = new Map<string, Map<number, Noted>>();
  const tails = new Map<string, string>();

  const list = () =>
    Object.fromEntries(
      [...served].map(([id, servers]) => [
        id,
        [...servers.values()].filter(({ own }) => own).map(({ port, url, alive }) => ({ port, url, alive })),
      ]),
    );

  /** Whether what the windows know of it changed. */
  async function look(agentId: string, server: Noted): Promise<boolean> {
    const { alive, own, port } = server;
    const answered = await answers(port);
    if (answered && (!alive || now() - server.lookedAt >= OWNER_MS)) {
      server.own = await isFor(agentId, port);
      server.lookedAt = now();
    }
    server.alive = answered && server.own;
    if (server.alive) server.lastAlive = now();
    else if (now() - server.lastAlive > KEPT_MS) served.get(agentId)?.delete(port);
    return server.alive !== alive || server.own !== own || (own && served.get(agentId)?.get(port) !== server);
  }

  async function probe(): Promise<void> {
    let changed = false;
    for (const [agentId, servers] of [...served]) {
      for (const server of [...servers.values()]) changed = (await look(agentId, server)) || changed;
    }
    if (changed) onChange(list());
  }

  return {
    /** Looks for addresses in what an agent printed, or with `whole` in a text that doesn't go on. */
    note(agentId: string, text: string, whole = false) {
      const searched = whole ? text : (tails.get(agentId) ?? "") + text;
      if (!whole) tails.set(agentId, searched.slice(-TAIL));
      // Twenty agents print all the time, and hardly ever an address.
      if (!searched.includes("http://")) return;
      const servers = served.get(agentId) ?? new Map<number, Noted>();
      const fresh = findLocalServers(searched).filter(({ port }) => !servers.has(port));
      if (!fresh.length) return;
      for (const { port, url } of fresh) {
        servers.set(port, { port, url, alive: false, own: true, lastAlive: now(), lookedAt: 0 });
      }
      served.set(agentId, servers);
      probe().catch((error) => console.error("dev servers:", error));
    },
    probe,
    list,
    forget(agentId: string) {
      tails.delete(agentId);
      if (served.delete(agentId)) onChange(list());
    },
  };
}
