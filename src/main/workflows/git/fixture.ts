// An agent with a worktree of its own, whose git asks a real office through the real hooks.
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import type { AgentRecord } from "../../../shared/agents";
import { type RunWorkflow, STANDARD, toRunWorkflow } from "../../../shared/workflows/definition";
import { run } from "../../base/run";
import { copied, gitIn, newRepo, refreshed, removeTempFolders, repoAt, tempFolder } from "../../git/fixture";
import { startMcpServer } from "../../office/mcpServer";
import type { WorkflowsDeps } from "../core";
import { testEngine } from "../fixture";
import { createHeldMerges } from "../heldMerges";
import { inRecords } from "../inRecords";
import { createCommitLog } from "./commitLog";
import { launchEnv } from "./environment";
import { createHookAnswers } from "./hookAnswers";
import { createLanded } from "./landed";
import { createGitHooks } from "./scripts";

const AUTHOR = { GIT_AUTHOR_NAME: "Fox", GIT_AUTHOR_EMAIL: "fox@example.org" };
const COMMITTER = { GIT_COMMITTER_NAME: "Fox", GIT_COMMITTER_EMAIL: "fox@example.org" };

/** A project with a remote. */
const copyProject = copied(
  (home) => {
    // The commit has to come before the clone, so that the bare origin starts with the same
    // history. The fetch at the end gives the project its remote-tracking branches, which a newly
    // added remote doesn't have yet.
    const project = newRepo(join(home, "project"));
    project.commit("Start", { "door.ts": "1\n", "packages/a/a.ts": "1\n" });
    const origin = join(home, "origin.git");
    gitIn(home, "clone", "-q", "--bare", project.dir, origin);
    project.git("remote", "add", "origin", origin);
    project.git("fetch", "-q");
  },
  ["project/.git/config", "origin.git/config"],
);

export async function agentWithGit({
  workflow = toRunWorkflow(STANDARD),
  pick = () => workflow,
  inPlace = false,
  folder = "",
  enabled = () => true,
}: {
  workflow?: RunWorkflow;
  /** When the tasks go by different ones. */
  pick?: WorkflowsDeps["pick"];
  inPlace?: boolean;
  folder?: string;
  enabled?: () => boolean;
} = {}) {
  const home = tempFolder();
  copyProject(home);
  const project = repoAt(join(home, "project"));
  const origin = join(home, "origin.git");
  refreshed(project);
  // In place, the agent shares the project's own folder and has neither a branch nor a base in its
  // record. Otherwise it gets the folder "fox" beside the project, on a new branch that starts at
  // the project's HEAD.
  const worktree = inPlace ? project.dir : join(home, "fox");
  if (!inPlace) project.git("worktree", "add", "-q", "--no-track", "-b", "qm/fox", worktree);
  const agent: AgentRecord = {
    ...{ id: "fox", name: "fox", sessionId: "", started: true, repoPath: project.dir },
    cwd: join(worktree, folder),
    branch: inPlace ? null : "qm/fox",
    base: inPlace ? null : "main",
  };

  let last = 0;
  /** Two things never happen at the same moment. */
  const now = () => {
    // Follows the clock, but goes at least one millisecond on with each call: two calls at 1000
    // give 1000 and 1001.
    last = Math.max(last + 1, Date.now());
    return last;
  };
  const { engine } = testEngine({
    ...{ pick, enabled, cwd: () => agent.cwd, now },
    todoOf: () => "7",
    who: (id) => ({ name: id, project: project.dir, ...(id === "cub" && { above: ["fox"] }) }),
  });
  const held = createHeldMerges();
  const reviewed: string[] = [];
  const asked: string[] = [];
  // The arrow looks up byId only when it is called, so it may stand above that declaration. It
  // changes the record in place, so everything that holds the same record sees the new branch
  // name.
  const attachCommits = createCommitLog(engine, (id, branch) => void Object.assign(byId(id)!, { branch }));
  const finished: string[] = [];
  const finishLinked = async (_: string, todos: readonly string[]) => void finished.push(...todos);
  /** Works for the other one, once it has its worktree. */
  const cub: AgentRecord = {
    ...agent,
    id: "cub",
    parent: "fox",
    branch: "qm/cub",
    base: "qm/fox",
    cwd: join(home, "cub"),
  };
  /** Works beside it. */
  const owl: AgentRecord = { ...agent, id: "owl", name: "owl", branch: "qm/owl", base: "main", cwd: join(home, "owl") };
  const byId = (id: string) => [agent, cub, owl].find((each) => each.id === id);
  // Each call makes a new one over the same engine, held merges and agent records: what it keeps
  // only in its own memory begins anew, what is in those stays.
  const started = () =>
    createLanded({
      ...{ workflows: engine, held, attachCommits, finishLinked },
      letThrough: inRecords({ all: () => [agent, cub, owl], byId, persist() {} }, "letThrough"),
      push: () => {},
    });
  const landed = started();
  const hook = createHookAnswers({
    workflows: engine,
    held,
    landed,
    byId,
    attachCommits,
    review: async (_, head) => void reviewed.push(head),
    hint: () => "",
    push: () => {},
  });
  const server = await startMcpServer({
    // The token names the agent: "cub-token" gives "cub", and any other form gives null.
    agentForToken: (token) => /^(fox|cub|owl)-token$/.exec(token)?.[1] ?? null,
    hook(id, event, payload) {
      // Noted before the answer is worked out, so a test also sees the events that were refused or
      // failed.
      asked.push(event);
      return hook(id, event, payload);
    },
    listAgents: () => [],
    send: () => "queued",
    remember: () => {},
    recall: () => [],
  });
  onTestFinished(() => {
    server.close();
    removeTempFolders();
  });

  const hooks = join(home, "git-hooks");
  // The scripts have to be in the folder before the loop below, which rewrites the files it finds
  // there.
  const scripts = createGitHooks(hooks, engine.core.mayHold);
  scripts.mend();
  // Git goes on where the office takes too long to answer, which it does on a machine busy with other tests.
  for (const name of readdirSync(hooks)) {
    const file = join(hooks, name);
    writeFileSync(file, readFileSync(file, "utf8").replace("-m 5 ", "-m 60 "));
  }
  // Later entries win. The temporary HOME and GIT_CONFIG_NOSYSTEM keep the machine's own git
  // settings out, and "true" as the editor ends at once, so a merge that wants a message doesn't
  // wait for one. launchEnv starts from an empty environment, so its count of 1 replaces any
  // GIT_CONFIG_COUNT that the test process has.
  const env = {
    ...{ ...process.env, HOME: home, GIT_CONFIG_NOSYSTEM: "1", GIT_EDITOR: "true", ...AUTHOR, ...COMMITTER },
    ...(await launchEnv({}, hooks, agent)),
    ...{ QM_MCP_URL: server.url, QM_AGENT_TOKEN: "fox-token" },
  };

  /** What the agent types, in its folder or below; gives what git refused with, or "" when it went through. */
  async function type(command: string, at = "", more: Record<string, string> = {}): Promise<string> {
    // Every exit code from 0 to 255 is accepted, because a refusal is a result to look at here and
    // not an error. The folder is relative to the agent's own: "../project" leads from its
    // worktree to the project.
    const options = {
      cwd: join(agent.cwd, at),
      env: { ...env, ...more },
      okCodes: Array.from({ length: 256 }, (_, n) => n),
    };
    const { code, stdout, stderr } = await run("/bin/sh", ["-c", command], options);
    if (code === 0) return "";
    // Git and the shell may print more around the office's line, so only the first marked line is
    // given. Without one the command failed for another reason, and the exit code with its output
    // shows which.
    return /^Quillmoor: .*$/m.exec(stderr)?.[0] ?? `exit ${code}: ${stderr || stdout}`;
  }
  const head = (ref = "HEAD", at = agent.cwd) => gitIn(at, "rev-parse", ref).trim();
  return {
    home,
    project,
    origin,
    agent,
    engine,
    held,
    hooks,
    scripts,
    env,
    type,
    head,
    asked,
    reviewed,
    finished,
    landed,
    attachCommits,
    /** As the app has it after its next start. */
    startedAnew: started,
    byId,
  };
}
