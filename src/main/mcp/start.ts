/*
 * Connects the tool policy, the log of tool calls and the MCP servers to the rest of the app. At
 * start it asks the log to drop old calls, without waiting for it. From then on agent launches
 * draw their rules from the policy and the servers, reported tool uses go into the log, and the
 * window's requests reach all three.
 */
import { basename, join } from "node:path";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { userHome } from "../app/home";
import type { With } from "../made";
import { mcpRequests } from "./requests";
import { createServers } from "./servers";
import { createToolLog } from "./toolLog";
import { claudeRules, createToolPolicy } from "./toolPolicy";

/** What agents may use of their programs' tools and of MCP servers, and what they used. */
export function startMcp(app: With<"accounts" | "environment" | "records" | "services" | "projects">): void {
  const { home, dispatch, quit, accounts, environment, records, services, projects } = app;
  const policy = createToolPolicy(join(home, "tool-policy.json"));
  const log = createToolLog(join(home, "tool-calls.jsonl"));
  void log.prune().catch((error) => console.error("tool calls:", error));

  const servers = createServers({
    userHome: userHome(),
    claudeFolders: () => accounts.folders().map(({ dir }) => dir),
    projects: projects.all,
  });

  services.addToLaunch(async ({ provider = DEFAULT_PROVIDER }) => {
    if (provider !== DEFAULT_PROVIDER) return undefined;
    // Read at each launch, not once at start, so a change holds from the next launch.
    const { off, policy: told } = policy.get();
    return { rules: claudeRules(told, [...off, ...(await servers.ownOff())]) };
  });
  services.on("toolUsed", (id, tool) => {
    const agent = records.byId(id);
    if (!agent) return;
    // Folders of the same name count as one project: /a/shop and /b/shop both become shop.
    log.add({ agent: id, project: basename(agent.repoPath), provider: agent.provider ?? DEFAULT_PROVIDER, tool });
  });

  const ended = new AbortController();
  const running = new Set<Promise<unknown>>();
  quit.onEnd(() => {
    // Aborting comes first: the promise given back then waits on probes that were already told to
    // stop.
    ended.abort();
    return Promise.all(running);
  });
  dispatch.handle(
    mcpRequests({
      servers,
      policy,
      log,
      agentName: (id) => records.byId(id)?.name,
      async probe(entry, cwd) {
        // The MCP library takes its time to load, and most days need none of this.
        const { PROBE_MS, probe } = await import("./probe");
        const options = { timeoutMs: PROBE_MS, environment: await environment.whole(), cwd, signal: ended.signal };
        const result = probe(entry, options);
        running.add(result);
        void result.then(() => running.delete(result));
        return result;
      },
    }),
  );
}
