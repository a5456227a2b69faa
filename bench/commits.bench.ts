import { execFileSync } from "node:child_process";
import { mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { run } from "../src/main/base/run";
import { type OfficeServer, startMcpServer } from "../src/main/office/mcpServer";
import type { McpServerOptions } from "../src/main/office/options";
import { createWorkflows } from "../src/main/workflows";
import { createHookAnswers } from "../src/main/workflows/git/answers";
import { launchEnv } from "../src/main/workflows/git/environment";
import { createLanded } from "../src/main/workflows/git/landed";
import { mendGitHooks } from "../src/main/workflows/git/scripts";
import { createHeldMerges } from "../src/main/workflows/heldMerges";
import type { AgentRecord } from "../src/shared/agents";
import { STANDARD, toRunWorkflow } from "../src/shared/workflows/definition";
import { type Figure, median, timed, watchStalls } from "./measure";

const AGENTS = 20;
const ROUNDS = 21;

/** What it costs an agent's commit that the office is asked, and what twenty of them at once cost the office. */
export default async function measure(): Promise<Figure[]> {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "qm-bench-")));
  const servers: OfficeServer[] = [];
  try {
    const agents = agentsIn(folder);
    const byId = (id: string) => agents.find((agent) => agent.id === id);
    const workflows = createWorkflows(join(folder, "runs.jsonl"), {
      approved: () => true,
      cwd: (id) => byId(id)?.cwd,
      pick: () => toRunWorkflow(STANDARD),
      enabled: () => true,
      noWorkflow: () => false,
      since: () => 0,
      dial: () => "balanced",
      canAsk: async () => false,
      run: () => Promise.reject(new Error("No check runs.")),
      ask: () => Promise.reject(new Error("Nobody is asked.")),
      now: Date.now,
      newId: () => `${Math.random()}`,
      todoOf: () => undefined,
      who: (id) => ({ name: id, project: folder }),
      changed: () => {},
    });
    for (const { id } of agents) workflows.decide(workflows.begin(id, "Door"), "released");
    const shared = { workflows, held: createHeldMerges(), attachCommits: async () => {}, push: () => {} };
    const hook = createHookAnswers({
      ...shared,
      landed: createLanded({ ...shared, finishLinked: async () => {} }),
      byId,
      review: async () => {},
      hint: () => "",
    });
    const serve = async (answer: McpServerOptions["hook"]) => {
      const server = await startMcpServer({
        agentForToken: (token) => token,
        hook: answer,
        listAgents: () => [],
        send: () => "queued",
        remember: () => {},
        recall: () => [],
      });
      servers.push(server);
      return server.url;
    };
    const [office, empty] = await Promise.all([serve(hook), serve(() => null)]);

    const hooks = join(folder, "git-hooks");
    await mendGitHooks(hooks);
    const environments = await Promise.all(agents.map(({ cwd }) => launchEnv({}, hooks, cwd)));
    let text = 0;
    /** All of them commit at once; one program starts them, so that this process only answers. */
    const commit = (url: string, count: number) => {
      const each = agents.slice(0, count).map(({ id, cwd }, at) => {
        writeFileSync(join(cwd, "door.ts"), `${text++}\n`);
        const { QM_GIT_DIR } = environments[at]!;
        return `(cd '${cwd}' && QM_AGENT_TOKEN=${id} QM_GIT_DIR='${QM_GIT_DIR}' git commit -qam door) &`;
      });
      const env = { ...process.env, ...environments[0], QM_MCP_URL: url };
      return timed(() => run("/bin/sh", ["-c", `${each.join("\n")}\nwait`], { env }));
    };

    const times = { ours: [] as number[], theirs: [] as number[], stalls: [] as number[] };
    for (let round = 0; round < ROUNDS; round++) {
      times.theirs.push(await commit(empty, 1));
      times.ours.push(await commit(office, 1));
    }
    for (let round = 0; round < 7; round++) {
      const stalls = watchStalls();
      await commit(office, AGENTS);
      times.stalls.push(stalls());
    }
    const [ours, theirs, stall] = [median(times.ours), median(times.theirs), median(times.stalls)];
    return [
      {
        name: "a commit that the office is asked about / one whose questions an empty server answers",
        ratio: ours / theirs,
        limit: 1.5,
        detail: `${ours.toFixed(0)} ms, with the empty server ${theirs.toFixed(0)} ms`,
      },
      {
        name: "longest stall while twenty agents commit / 50 ms",
        ratio: stall / 50,
        limit: 1,
        detail: `${stall.toFixed(1)} ms`,
      },
    ];
  } finally {
    for (const server of servers) server.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Each with a worktree of its own. */
function agentsIn(folder: string): AgentRecord[] {
  const repoPath = join(folder, "project");
  const git = (...args: string[]) => execFileSync("git", args, { cwd: repoPath });
  execFileSync("git", ["init", "-q", "-b", "main", repoPath]);
  git("config", "user.name", "A");
  git("config", "user.email", "a@example.org");
  writeFileSync(join(repoPath, "door.ts"), "\n");
  git("add", ".");
  git("commit", "-qm", "Start");
  return Array.from({ length: AGENTS }, (_, n) => {
    const [id, branch] = [`agent-${n}`, `qm/agent-${n}`];
    const cwd = join(folder, id);
    git("worktree", "add", "-q", "-b", branch, cwd);
    return { id, name: id, sessionId: "", started: true, repoPath, cwd, branch, base: "main" };
  });
}
