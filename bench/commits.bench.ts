/*
 * Measures what the office's Git hooks add to commits and rebases, with real repositories, hooks
 * and HTTP servers but a workflow engine whose surroundings are stubs. Agents get a worktree each
 * and a released task; their commits then ask one of two servers in this process, one with the
 * real hook answers and one that answers null. Afterwards the first agent's branch is rebased
 * again and again under four environments. The medians become four figures, each a ratio with a
 * limit.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { run } from "../src/main/base/run";
import { type OfficeServer, startMcpServer } from "../src/main/office/mcpServer";
import type { McpServerOptions } from "../src/main/office/options";
import { createWorkflows } from "../src/main/workflows/engine";
import { gitEnv, launchEnv } from "../src/main/workflows/git/environment";
import { createHookAnswers } from "../src/main/workflows/git/hookAnswers";
import { createLanded } from "../src/main/workflows/git/landed";
import { createGitHooks, HOOK_NAMES } from "../src/main/workflows/git/scripts";
import { createHeldMerges } from "../src/main/workflows/heldMerges";
import type { AgentRecord } from "../src/shared/agents";
import { STANDARD, toRunWorkflow } from "../src/shared/workflows/definition";
import { type Figure, median, timed, watchStalls } from "./measure";

const AGENTS = 20;
const ROUNDS = 21;
const REBASED = 60;

/** What the office's hooks cost an agent's commit and its rebase, and what twenty commits at once cost the office. */
export default async function measure(): Promise<Figure[]> {
  // Git reports paths with symlinks resolved, and on macOS the temporary folder lies behind one;
  // resolving it first keeps the agents' folders equal to what Git says.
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
      // No check or question is expected here, so both reject instead of making up a result.
      run: () => Promise.reject(new Error("No check runs.")),
      ask: () => Promise.reject(new Error("Nobody is asked.")),
      now: Date.now,
      newId: () => `${Math.random()}`,
      todoOf: () => undefined,
      letGo: () => {},
      who: (id) => ({ name: id, project: folder }),
      letLand: new Map(),
      changed: () => {},
    });
    for (const { id } of agents) workflows.plans.decide(workflows.tasks.begin(id, "Door"), "released");
    // The landed part and the hook answers both get these same objects, so that they see one state
    // of workflows and held merges.
    const shared = { workflows, held: createHeldMerges(), attachCommits: async () => {}, push: () => {} };
    const hook = createHookAnswers({
      ...shared,
      landed: createLanded({ ...shared, finishLinked: async () => {}, letThrough: new Map() }),
      byId,
      review: async () => {},
      hint: () => "",
    });
    // The token is taken for the agent's id itself, which is why the commits below send their id
    // as QM_AGENT_TOKEN. Servers go into the outer list so that the finally block can close them.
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
    // Both servers cost a commit the same hook starts and requests; what differs is the work of
    // finding the answer, and that is what the first ratio shows.
    const [office, empty] = await Promise.all([serve(hook), serve(() => null)]);

    const hooks = join(folder, "git-hooks");
    createGitHooks(hooks, () => true).mend();
    // Hooks as they are while workflows are switched off; the rebase alone uses them.
    const resting = join(folder, "resting-hooks");
    createGitHooks(resting, () => false).mend();
    const environments = await Promise.all(agents.map((agent) => launchEnv({}, hooks, agent)));
    // Counts up over all commits, so that door.ts changes each time: without a change, git commit
    // would fail with nothing to commit.
    let text = 0;
    /** All of them commit at once; one program starts them, so that this process only answers. */
    const commit = (url: string, count: number) => {
      const each = agents.slice(0, count).map(({ id, cwd }, at) => {
        writeFileSync(join(cwd, "door.ts"), `${text++}\n`);
        const { QM_GIT_DIR, QM_BRANCH } = environments[at]!;
        const own = `QM_AGENT_TOKEN=${id} QM_GIT_DIR='${QM_GIT_DIR}' QM_BRANCH='${QM_BRANCH}'`;
        return `(cd '${cwd}' && ${own} git commit -qam door) &`;
      });
      // The shell gets the first agent's environment for everyone. The three variables set before
      // each git commit override it, or else all twenty would speak as agent-0.
      const env = { ...process.env, ...environments[0], QM_MCP_URL: url };
      // The commits run in the background, so without the wait the shell would end at once and the
      // time would cover little more than their start.
      return timed(() => run("/bin/sh", ["-c", `${each.join("\n")}\nwait`], { env }));
    };

    const times = { ours: [] as number[], theirs: [] as number[], stalls: [] as number[] };
    for (let round = 0; round < ROUNDS; round++) {
      times.theirs.push(await commit(empty, 1));
      times.ours.push(await commit(office, 1));
    }
    for (let round = 0; round < 7; round++) {
      // The servers answer in this process, so a stall of its event loop is a stall of the office.
      const stalls = watchStalls();
      await commit(office, AGENTS);
      times.stalls.push(stalls());
    }
    // The last two ratios are taken against idle hooks, not against none, to leave out what Git
    // spends on starting hooks. If idle hooks take 1000 ms, the office's may take 1400 ms and the
    // resting ones 400 ms.
    const rebases = await rebaseTimes(folder, agents[0]!, {
      office: { ...process.env, ...environments[0], QM_MCP_URL: office, QM_AGENT_TOKEN: agents[0]!.id },
      resting: { ...process.env, ...(await launchEnv({}, resting, agents[0]!)) },
      idle: { ...process.env, ...gitEnv({}, idleHooks(folder), "") },
      none: process.env,
    });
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
      {
        name: `a rebase of ${REBASED} commits under the office's hooks / under hooks that end at once`,
        ratio: rebases.office / rebases.idle,
        limit: 1.4,
        detail: `${rebases.office.toFixed(0)} ms, idle hooks ${rebases.idle.toFixed(0)} ms, none ${rebases.none.toFixed(0)} ms`,
      },
      {
        name: "the same rebase while workflows are switched off / under hooks that end at once",
        ratio: rebases.resting / rebases.idle,
        limit: 0.4,
        detail: `${rebases.resting.toFixed(0)} ms`,
      },
    ];
  } finally {
    for (const server of servers) server.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Git starts hooks thirteen times for each commit that it replays, which takes its time whatever they do. */
function idleHooks(folder: string): string {
  const hooks = join(folder, "idle-hooks");
  mkdirSync(hooks);
  // Git skips hooks that aren't executable, hence the mode; without it this would measure a rebase
  // with no hooks at all.
  for (const name of HOOK_NAMES) writeFileSync(join(hooks, name), "#!/bin/sh\n", { mode: 0o755 });
  return hooks;
}

/** The same rebase in each of these environments, in turns. */
async function rebaseTimes<Name extends string>(
  folder: string,
  { cwd, branch }: AgentRecord,
  environments: Record<Name, NodeJS.ProcessEnv>,
): Promise<Record<Name, number>> {
  // Blocks this whole process until Git ends, which works because these commands aren't given the
  // office's hooks: a hook that asked a server in here would wait for it forever. The timed
  // rebases go through run for that reason.
  const git = (at: string, ...args: string[]) => execFileSync("git", args, { cwd: at });
  // Puts main ahead of the branch, without which the rebase would find nothing to replay. It is a
  // file that the agents don't touch, so no conflict stops it.
  writeFileSync(join(folder, "project/base.ts"), "\n");
  git(join(folder, "project"), "add", ".");
  git(join(folder, "project"), "commit", "-qm", "Base");
  for (let n = 0; n < REBASED; n++) {
    writeFileSync(join(cwd, "door.ts"), `door ${n}\n`);
    git(cwd, "commit", "-qam", `Door ${n}`);
  }
  const head = `${git(cwd, "rev-parse", "HEAD")}`.trim();
  const names = Object.keys(environments) as Name[];
  const times = names.map(() => [] as number[]);
  for (let round = 0; round < 5; round++) {
    for (const [at, name] of names.entries()) {
      // Takes the branch back to where it was before the last rebase; otherwise the next one would
      // find it up to date and measure nothing.
      git(cwd, "reset", "-q", "--hard", head);
      times[at]!.push(
        await timed(() => run("git", ["rebase", "-q", "main", branch!], { cwd, env: environments[name] })),
      );
    }
  }
  return Object.fromEntries(names.map((name, at) => [name, median(times[at]!)])) as Record<Name, number>;
}

/** Each with a worktree of its own. */
function agentsIn(folder: string): AgentRecord[] {
  const repoPath = join(folder, "project");
  const git = (...args: string[]) => execFileSync("git", args, { cwd: repoPath });
  // Runs without the git helper, whose working directory doesn't exist until this creates it.
  execFileSync("git", ["init", "-q", "-b", "main", repoPath]);
  // Worktrees share the repository's configuration, so this identity serves all agents' commits,
  // even on a machine that has none set.
  git("config", "user.name", "A");
  git("config", "user.email", "a@example.org");
  writeFileSync(join(repoPath, "door.ts"), "\n");
  git("add", ".");
  // The worktrees' new branches need a commit to start from, and door.ts must be tracked for
  // commit -a to pick up its changes.
  git("commit", "-qm", "Start");
  return Array.from({ length: AGENTS }, (_, n) => {
    const [id, branch] = [`agent-${n}`, `qm/agent-${n}`];
    const cwd = join(folder, id);
    git("worktree", "add", "-q", "-b", branch, cwd);
    return { id, name: id, sessionId: "", started: true, repoPath, cwd, branch, base: "main" };
  });
}
