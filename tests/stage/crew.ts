// A made-up project with its agents: what the whole window is shown with.
import { claudeModes } from "../../src/main/providers/claude/modes";
import type { AgentActivity, ListedAgent } from "../../src/shared/agents";
import type { ChatItem } from "../../src/shared/chat";
import type { StatusReading } from "../../src/shared/events";
import { DEFAULT_PREFS } from "../../src/shared/preferences";
import type { WorkspaceList } from "../../src/shared/projects";
import type { ProviderSummary } from "../../src/shared/providers";
import { BUILT_IN_ROLES } from "../../src/shared/roles";
import type { Wait } from "../../src/shared/waits";
import type { Run } from "../../src/shared/workflows/run";
import { taskWaits } from "../../src/shared/workflows/waits";
import type { Answers, Stage } from "./stage";

export const FOLDER = "/home/kim/shop";
/**
 * Twenty names; `makeAgents` begins again at the first, so a twenty-first agent is another ann
 * with the same worktree path and branch.
 */
const NAMES = "ann bob cleo dev eve finn gus hana ivo june kai lena milo nora otis pia quin rosa sven tess".split(" ");
/**
 * Both `makeAgents` and `stir` pick from this by index modulo its length, so the list of agents
 * and the events pushed later agree on what each one does. The second part is the detail, which
 * only `stir` sends.
 */
const DOINGS: [AgentActivity, string?][] = [
  ["implementing", "total.ts"],
  ["permission", "npm test -- cart --run"],
  ["thinking"],
  ["idle"],
  ["researching", "src/orders"],
  ["running", "npm run build"],
  ["asleep"],
  ["delegating", "Look for slow queries"],
  ["waiting"],
  ["compacting"],
];

export const claude: ProviderSummary = {
  id: "claude",
  label: "Claude Code",
  capabilities: {
    permissionsInWorld: true,
    liveModeSwitch: true,
    subagents: true,
    rewind: true,
    compact: true,
    limits: true,
    accounts: true,
    liveLimits: true,
    tools: true,
    mail: true,
    clone: true,
    changeRole: true,
    chrome: true,
    budget: true,
    sideQuestion: true,
    nativeSkills: true,
    remote: false,
  },
  detection: { state: "ready", version: "2.1.358", path: "/usr/local/bin/claude" },
  models: [
    { value: "", label: "Default model" },
    { value: "opus", label: "Opus" },
    { value: "sonnet", label: "Sonnet" },
    { value: "haiku", label: "Haiku" },
  ],
  ...claudeModes,
  handbook: "CLAUDE.md",
  remoteNote: "",
  mail: "yes",
};

export interface CrewOptions {
  count?: number;
  /**
   * Null means that no project is active. A default fills in only for undefined, so null gets
   * through to `active`, while the agents and the first listed project fall back to `FOLDER`.
   */
  folder?: string | null;
  names?: readonly string[];
  /** The first setup is behind the person. */
  done?: boolean;
  /** Everybody is idle. */
  resting?: boolean;
}

/**
 * All values come from the index, so agent 5 looks the same in each run. Only the group also
 * depends on `count`.
 */
export function makeAgents(count: number, folder = FOLDER, names: readonly string[] = NAMES): ListedAgent[] {
  return Array.from({ length: count }, (_, i) => {
    const name = names[i % names.length]!;
    const [activity] = DOINGS[i % DOINGS.length]!;
    // Agents 1, 5, 9 and so on are reviewers, and agent 2 plans. With more than eight agents,
    // every third from index 2 is in "backend". A name of more than 12 characters brings both a
    // role and a group, so that a long name shows up beside them; none of `NAMES` is that long.
    return {
      id: `agent-${i}`,
      name,
      sessionId: `session-${i}`,
      repoPath: folder,
      cwd: `${folder}-worktrees/${name}`,
      branch: `qm/${name}`,
      base: "main",
      started: true,
      online: activity !== "asleep",
      activity,
      activeAt: 1000 * i,
      options: {
        ...((i % 4 === 1 || name.length > 12) && { role: "Reviewer" }),
        ...(i === 2 && { permissionMode: "plan" }),
      },
      group: (count > 8 && i % 3 === 2) || name.length > 12 ? "backend" : undefined,
    };
  });
}

export function reading(i: number): StatusReading {
  // The context share wraps at 100: agent 0 has 42, agent 3 has 93 and agent 4 has 10. The limits
  // don't depend on `i`, which is why `get-usage` can take them from reading 0. Their resets are
  // counted from the call, about two hours and three and a half days ahead.
  return {
    sessionId: `session-${i}`,
    model: "Opus 4.8",
    contextPct: (17 * i + 42) % 100,
    costUsd: 1.23 + i * 0.77,
    linesAdded: 40 * i + 12,
    linesRemoved: 7 * i,
    effort: "high",
    fast: false,
    limits: {
      fiveHour: { pct: 38, resetsAt: Date.now() + 8_000_000 },
      sevenDay: { pct: 74, resetsAt: Date.now() + 300_000_000 },
    },
  };
}

/**
 * Taken once when the module loads, so the talk keeps its times however often it is asked for.
 */
const at = Date.now() - 600_000;
export const TALK: ChatItem[] = [
  {
    kind: "user",
    id: "1",
    at,
    text: "The totals are off by a cent when a discount applies. Find out why and mend it.",
  },
  {
    kind: "assistant",
    id: "2",
    at: at + 60_000,
    text: "The discount is rounded per line and the tax per order, so the two can disagree. I round once, at the end, in `cart/total.ts`.",
  },
];

/** Answers for a window on a project with so many agents. */
export function crew({ count = 3, folder = FOLDER, names, done = true, resting }: CrewOptions = {}): Answers {
  const agents = makeAgents(count, folder ?? FOLDER, names);
  // This changes the listed agents only. `stir` reads `DOINGS` again and would push the busy
  // activities over it.
  if (resting) for (const agent of agents) Object.assign(agent, { online: true, activity: "idle" });
  const item = (path: string, agents: number) => ({
    path,
    name: path.split("/").at(-1)!,
    exists: true,
    git: true,
    repos: 0,
    agents,
    saved: true,
  });
  const list: WorkspaceList = {
    active: folder,
    items: [item(folder ?? FOLDER, count), item("/home/kim/notes", 2), item("/home/kim/infrastructure", 0)],
  };
  let prefs = DEFAULT_PREFS;
  prefs = { ...prefs, setup: { ...prefs.setup, done } };
  // The check covers all agents, so giving an agent the name it already has throws too. Only
  // `name` changes: the branch and the worktree path keep the old one.
  const rename = (id: string, name: string) => {
    if (agents.some((agent) => agent.name === name)) throw new Error(`The name ${name} is taken.`);
    agents.find((agent) => agent.id === id)!.name = name;
    return name;
  };
  const hire = () => {
    // Builds one agent more than there are and takes the last, so id and name carry on: after
    // three agents comes `agent-3`, dev. It draws on `NAMES` even if the scene gave its own. New
    // agents start idle, whatever their index would give.
    agents.push({ ...makeAgents(agents.length + 1, folder ?? FOLDER).at(-1)!, online: true, activity: "idle" });
    return agents.at(-1)!;
  };
  return {
    "workspaces:get": () => list,
    "workspaces:activate": (path) => ({ ...list, active: path }),
    "list-agents": () => agents,
    "prefs:get": () => prefs,
    "prefs:set": (patch) => {
      // A shallow merge: a patch with `setup` replaces the whole of `setup`, including `done`.
      prefs = { ...prefs, ...patch };
      return prefs;
    },
    "add-agent": hire,
    "clone-agent": hire,
    "chat:send": () => {},
    "list-providers": () => [claude],
    "identity:state": () => ({ identity: { profiles: [], byProject: {} }, logins: [] }),
    "subagents:list": () => [],
    "get-usage": () => reading(0).limits,
    "limits:get": () => [],
    "roles:list": () => [...BUILT_IN_ROLES],
    "rename-agent": rename,
    "set-group": () => {},
    "agent:sleep": () => {},
    "wake-agent": () => {},
    "open-external": () => {},
    "file:info": (_id, paths) => paths.map(() => null),
    "chat:get": () => ({ sessionId: "session-0", items: TALK, loading: false, more: false, bytes: 1000 }),
    "shell:list": () => [],
    "get-servers": () => ({}),
    "preview:state": () => null,
    "preview:watch": () => {},
    "preview:move": () => {},
    "widgetfeeds:get": () => ({}),
    "workflows:summary": () => null,
    "landing:holds": () => [],
    "pty-buffer": () => ({ text: "", end: 0 }),
    resync: () => {},
  };
}

/** What the agents do as the scene begins: figures, a prompt, a list of tasks. */
export function stir(stage: Stage, count: number): void {
  for (let i = 0; i < count; i++) {
    const agentId = `agent-${i}`;
    const sessionId = `session-${i}`;
    const [activity, detail] = DOINGS[i % DOINGS.length]!;
    stage.push("agent-stats", agentId, reading(i));
    // A sleeping agent gets its figures but no activity event. `count` should be no larger than
    // the crew's, or events name agents that `list-agents` doesn't have.
    if (activity !== "asleep") stage.push("agent-event", { type: "activity", agentId, sessionId, activity, detail });
    // Has to follow the activity that `DOINGS` gives, so that a waiting agent also has a card to
    // answer. With ten agents that is `card-1` alone; a twelfth agent brings `card-11`.
    if (activity === "permission")
      stage.push("permission", {
        id: `card-${i}`,
        agentId,
        sessionId,
        tool: "Bash",
        detail: "npm test -- cart --run",
      });
  }
  stage.push("agent-event", { type: "mode", agentId: "agent-0", sessionId: "session-0", mode: "acceptEdits" });
  const tasks = ["Find where totals are rounded", "Round once, at the end", "Test with a discount"];
  tasks.forEach((subject, i) => {
    // One status for each task by its index; a fourth task would need a fourth status here, or it
    // is sent with undefined.
    const status = (["completed", "in_progress", "pending"] as const)[i];
    stage.push("agent-event", {
      type: "task",
      agentId: "agent-0",
      sessionId: "session-0",
      id: `${i}`,
      subject,
      status,
    });
  });
}

/** What these tasks let wait for the person, as the main process tells it. */
export const waitsIn = (runs: readonly Run[]): Wait[] =>
  [...new Set(runs.map(({ agent }) => agent))].flatMap((agentId) => {
    // `filter` gives a new array, so `reverse` leaves the caller's `runs` in order. `taskWaits`
    // thus gets an agent's last run first. The set above keeps an agent with several runs from
    // being handled twice.
    const own = runs.filter(({ agent }) => agent === agentId).reverse();
    return taskWaits(own, () => ({ auditOn: true, approved: true })).map((wait) => ({ agentId, ...wait }));
  });
