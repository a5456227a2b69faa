import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { newRepo } from "../src/main/git/fixture";
import { freshHome, type RunningApp, removeHome, startApp } from "../tests/support/app";
import { type Figure, median } from "./measure";
import { AGENTS, finishedRuns } from "./runs";

const ROUNDS = 30;
/** The first reports warm both up. */
const WARM = 5;
const [ANN = ""] = AGENTS;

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

interface Office {
  /** The agent reports its next step; gives the ms until the bar over its chat shows that. */
  report(): Promise<number>;
  /** The longest stall since then. */
  stallSince(at: number): number;
  close(): Promise<void>;
}

/** The whole app with that many finished tasks, and one agent at work on a task of many steps. */
async function openOffice(finished: number): Promise<Office> {
  const home = freshHome();
  const project = join(home, "shop");
  mkdirSync(project);
  newRepo(project).commit("first", { "a.txt": "a" });
  const program = join(home, "program");
  writeFileSync(program, `#!/bin/sh\nenv > '${home}/told.new'\nmv '${home}/told.new' '${home}/told'\nexec cat\n`);
  chmodSync(program, 0o755);

  const write = (name: string, what: unknown) => writeFileSync(join(home, name), JSON.stringify(what));
  write("preferences.json", { workflows: { enabled: true, dial: "economy", since: 1, defaults: {} } });
  const shared = { sessionId: "00000000-0000-4000-8000-000000000000", started: false, repoPath: project, cwd: project };
  write("agents.json", [{ id: ANN, name: "ann", ...shared, options: { inPlace: true } }]);
  const steps = Array.from({ length: ROUNDS + WARM + 1 }, (_, at) => ({ id: `s${at}`, kind: "work", name: `S${at}` }));
  const begin = { k: "begin", t: Date.now(), run: "now", round: 1, agent: ANN, name: "ann", project, title: "A task" };
  const now = JSON.stringify({ ...begin, workflow: { version: 1, id: "long", name: "Long", steps } });
  writeFileSync(join(home, "runs.jsonl"), `${finishedRuns(finished, AGENTS, project)}${now}\n`);

  const env = { QM_CLAUDE_BIN: program, QM_NO_SETUP: "1", NODE_OPTIONS: `--import=${WATCH_STALLS}` };
  const app: RunningApp = await startApp(home, env);
  await app.ask((qm, folder) => qm.activateWorkspace(folder), project);
  // The drawn office takes turns of its own.
  await app.page.evaluate((id) => {
    localStorage.setItem("qm.officeHidden", "1");
    localStorage.setItem("qm.selected", id);
  }, ANN);
  await app.page.reload();
  await app.ask((qm, id) => qm.wakeAgent(id), ANN);
  while (!existsSync(join(home, "told"))) await new Promise((resolve) => setTimeout(resolve, 50));
  const told = (name: string) => new RegExp(`^${name}=(.*)$`, "m").exec(readFileSync(join(home, "told"), "utf8"))![1]!;
  const client = new Client({ name: "bench", version: "1" });
  const headers = { authorization: `Bearer ${told("QM_AGENT_TOKEN")}` };
  await client.connect(new StreamableHTTPClientTransport(new URL(told("QM_MCP_URL")), { requestInit: { headers } }));
  await app.page.locator(".run-bar .station").first().waitFor();

  return {
    async report() {
      const drawn = app.page.evaluate(() => {
        const bar = document.querySelector(".run-bar")!;
        const met = () => bar.querySelectorAll(".station.done").length;
        const before = met();
        return new Promise<number>((resolve) => {
          const watch = new MutationObserver(() => {
            if (met() === before) return;
            watch.disconnect();
            resolve(Date.now());
          });
          watch.observe(bar, { subtree: true, childList: true, attributes: true });
        });
      });
      // The page has to watch by then.
      await app.page.evaluate(() => {});
      const began = Date.now();
      await client.callTool({ name: "step_done", arguments: {} });
      return (await drawn) - began;
    },
    stallSince(at) {
      const file = join(home, "stalls");
      const stalls = existsSync(file) ? readFileSync(file, "utf8").trim().split("\n") : [];
      const since = stalls.map((line) => line.split(" ").map(Number)).filter(([t = 0]) => t > at);
      return Math.max(0, ...since.map(([, ms = 0]) => ms));
    },
    async close() {
      await client.close().catch(() => {});
      await app.quit();
      await removeHome(home);
    },
  };
}

/** From a reported step to the bar that shows it, after years of tasks and after a week. */
export default async function measure(): Promise<Figure[]> {
  const offices: Office[] = [];
  try {
    for (const finished of [50, 5_000]) offices.push(await openOffice(finished));
    const [young, old] = offices as [Office, Office];
    for (let round = 0; round < WARM; round++) for (const office of offices) await office.report();
    const times = { young: [] as number[], old: [] as number[], stalls: [] as number[] };
    for (let round = 0; round < ROUNDS; round++) {
      times.young.push(await young.report());
      const began = Date.now();
      times.old.push(await old.report());
      times.stalls.push(old.stallSince(began));
    }
    const [few, many, stall] = [median(times.young), median(times.old), median(times.stalls)];
    return [
      {
        name: "a reported step in the run bar with 5,000 finished runs / with 50",
        ratio: many / few,
        limit: 2,
        detail: `${many} ms against ${few} ms`,
      },
      {
        name: "longest stall of the main process meanwhile / 50 ms",
        ratio: stall / 50,
        limit: 1,
        detail: `${stall.toFixed(1)} ms, at most ${Math.max(...times.stalls).toFixed(1)} ms`,
      },
    ];
  } finally {
    for (const office of offices) await office.close();
  }
}
