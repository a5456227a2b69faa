/*
 * Hands what agents print and pass to tools to the server watch, probes the noted ports every
 * three seconds, and pushes the lists to the windows when they change.
 */
import { every } from "../base/timers";
import type { With } from "../made";
import { isFor, listenersAt } from "./owners";
import { createServerWatch, isListening } from "./watch";

const PROBE_MS = 3_000;

type Needs = With<"agents" | "records" | "services">;

/** The web servers that agents start while they build something. */
export function startServers({ agents, dispatch, push, quit, records, services }: Needs): void {
  // Built anew for each ownership check, since an agent's process may have changed since the last
  // one.
  const programs = () => records.all().map(({ id, cwd }) => ({ agentId: id, pid: agents.pidOf(id), folder: cwd }));
  const watch = createServerWatch({
    isFor: async (agentId, port) => isFor(agentId, await listenersAt(port), programs(), process.pid),
    onChange: (servers) => push("servers", servers),
  });
  services.on("printed", (id, text) => watch.note(id, text));
  services.on("toolInput", (id, json) => watch.note(id, json, true));
  services.on("removed", watch.forget);
  quit.onEnd(every(PROBE_MS, "dev servers", watch.probe));
  // A port outside 1 to 65535 gets false without a connection being tried.
  dispatch.handle({
    "get-servers": watch.list,
    "probe-port": (_, port) => Number.isInteger(port) && port > 0 && port < 65_536 && isListening(port),
  });
}
