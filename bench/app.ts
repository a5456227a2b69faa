// The whole app for benchmarks. Its agents' program does nothing: the benchmark speaks for them.
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { newRepo } from "../src/main/git/fixture";
import type { AgentRecord } from "../src/shared/agents";
import { freshHome, type RunningApp, removeHome, startApp } from "../tests/support/app";

/** Notes in the home folder when the main process kept everything else waiting, and for how long. */
const WATCH_STALLS = `data:text/javascript,${encodeURIComponent(`
  import { appendFileSync } from "node:fs";
  if (process.argv[1]?.endsWith("start.mjs")) {
    let last = performance.now();
    setInterval(() => {
      const now = performance.now();
      if (now - last > 6) appendFileSync(process.env.QM_HOME + "/stalls", Date.now() + " " + (now - last - 1) + "\\n");
      last = now;
    }, 1).unref();
  }`)}`;

export interface BenchApp extends RunningApp {
  /** Wakes the agent, and gives its way to the office's tools. */
  wake(id: string): Promise<Client>;
  /** A variable that the agent's program was given; it must be awake. */
  said(id: string, name: string): string;
  /** The longest stall since then. */
  stallSince(at: number): number;
  close(): Promise<void>;
}

/**
 * Its window shows the project, in which these agents work; `runs` gives the log of their tasks, `remembered` what the
 * window was left with.
 */
export async function openApp(
  agents: readonly (Pick<AgentRecord, "id"> & Partial<AgentRecord>)[],
  runs: (project: string) => string,
  remembered: Record<string, string>,
): Promise<BenchApp> {
  const home = freshHome();
  const project = join(home, "shop");
  mkdirSync(project);
  newRepo(project).commit("first", { "a.txt": "a" });
  const program = join(home, "program");
  // Its second argument names the conversation.
  writeFileSync(program, `#!/bin/sh\nenv > "${home}/new-$2"\nmv "${home}/new-$2" "${home}/told-$2"\nexec cat\n`);
  chmodSync(program, 0o755);

  const write = (name: string, what: unknown) => writeFileSync(join(home, name), JSON.stringify(what));
  write("preferences.json", { workflows: { enabled: true, dial: "economy", since: 1, defaults: {} } });
  const sessionOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
  const shared = { started: false, repoPath: project, cwd: project, options: { inPlace: true } };
  write(
    "agents.json",
    agents.map((agent, at) => ({ name: agent.id, sessionId: sessionOf(at), ...shared, ...agent })),
  );
  writeFileSync(join(home, "runs.jsonl"), runs(project));

  const env = { QM_CLAUDE_BIN: program, QM_NO_SETUP: "1", NODE_OPTIONS: `--import=${WATCH_STALLS}` };
  const app = await startApp(home, env);
  await app.ask((qm, folder) => qm.activateWorkspace(folder), project);
  await app.page.evaluate((entries) => {
    for (const [name, value] of entries) localStorage.setItem(name, value);
  }, Object.entries(remembered));
  await app.page.reload();
  const clients: Client[] = [];

  const toldTo = (id: string) => join(home, `told-${sessionOf(agents.findIndex((agent) => agent.id === id))}`);
  const saidTo = (id: string, name: string) =>
    new RegExp(`^${name}=(.*)$`, "m").exec(readFileSync(toldTo(id), "utf8"))![1]!;

  return {
    ...app,
    said: saidTo,
    async wake(id) {
      await app.ask((qm, id) => qm.wakeAgent(id), id);
      while (!existsSync(toldTo(id))) await pause(50);
      const said = (name: string) => saidTo(id, name);
      const client = new Client({ name: "bench", version: "1" });
      const headers = { authorization: `Bearer ${said("QM_AGENT_TOKEN")}` };
      await client.connect(
        new StreamableHTTPClientTransport(new URL(said("QM_MCP_URL")), { requestInit: { headers } }),
      );
      clients.push(client);
      return client;
    },
    stallSince(at) {
      const file = join(home, "stalls");
      const stalls = existsSync(file) ? readFileSync(file, "utf8").trim().split("\n") : [];
      const since = stalls.map((line) => line.split(" ").map(Number)).filter(([t = 0]) => t > at);
      return Math.max(0, ...since.map(([, ms = 0]) => ms));
    },
    async close() {
      for (const client of clients) await client.close().catch(() => {});
      await app.quit();
      await removeHome(home);
    },
  };
}

/** The line of the log with which an agent's task of that many steps begins. */
export function begunRun(agent: string, steps: number, project: string): string {
  const all = Array.from({ length: steps }, (_, at) => ({ id: `s${at}`, kind: "work", name: `S${at}` }));
  const begin = { k: "begin", t: Date.now(), run: `now-${agent}`, round: 1, agent, name: agent, project };
  const workflow = { version: 1, id: "long", name: "Long", steps: all };
  return `${JSON.stringify({ ...begin, title: "A task", workflow })}\n`;
}
