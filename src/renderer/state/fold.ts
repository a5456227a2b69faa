import { type AgentActivity, isResting, isTurnOver, ON_TASK, WORKING } from "../../shared/agents";
import type { AgentEvent } from "../../shared/events";

/** One subagent running inside an agent's session. */
export interface Intern {
  type: string;
  activity: AgentActivity;
  detail?: string;
}

interface AgentTask {
  id: string;
  subject: string;
  status: "pending" | "in_progress" | "completed";
}

/** What the page knows of one agent's doings, folded from its events. */
export interface AgentState {
  activity: AgentActivity;
  detail?: string;
  mode?: string;
  interns: ReadonlyMap<string, Intern>;
  /** File-writing tool uses of the agent and its subagents since the session last ended. */
  files: number;
  /** Rises whenever files may have been written since: when an agent sets out to write one, and when it is done. */
  workDone: number;
  /** Rises whenever what somebody asked for has ended, however quickly. */
  ended: number;
  /** Its last turn was stopped. */
  cutOff?: boolean;
  tasks?: AgentTask[];
  plan?: string | null;
  planSteps?: string[];
  sessionId?: string;
}

export type WorldState = ReadonlyMap<string, AgentState>;

/** What the window hands the office for one agent on every render. */
export interface OfficeAgent {
  id: string;
  name: string;
  selected: boolean;
  /** Unknown until the window has its tasks. */
  tasksDone?: number;
  taskOpen: boolean;
  contextPct: number | null;
  state: AgentState;
  /** Messages to this agent that are still queued. */
  inbox: number;
  cloneOf?: string;
  linesChanged: number;
  reading: boolean;
  readingName?: string;
}

/** Where an activity takes an agent: its own seat, a subagent's, or a place of the office. */
export type PlaceWord = "desk" | "intern" | "lounge" | "whiteboard" | "shelf" | "gone";

const FILE_TOOLS: ReadonlySet<string> = new Set(["Write", "Edit", "NotebookEdit"]);

/** Nothing is known of it yet. */
export const UNTOLD = { files: 0, workDone: 0, ended: 0 };

export function emptyWorld(): WorldState {
  return new Map();
}

function foldTask(tasks: AgentTask[], event: Extract<AgentEvent, { type: "task" }>): AgentTask[] {
  const { id, subject, status } = event;
  if (status === "deleted") return tasks.filter((task) => task.id !== id);
  if (!tasks.some((task) => task.id === id))
    return [...tasks, { id, subject: subject || `task ${id}`, status: status || "pending" }];
  return tasks.map((task) =>
    task.id === id ? { id, subject: subject || task.subject, status: status || task.status } : task,
  );
}

/** What an agent is at while its folder changes: the event that tells of a file comes before the file is written. */
const WRITING: ReadonlySet<AgentActivity | undefined> = new Set<AgentActivity>(["implementing", "running"]);

function foldActivity(
  state: AgentState,
  interns: Map<string, Intern>,
  event: Extract<AgentEvent, { type: "activity" }>,
): AgentState {
  const { activity, detail, tool, subagentId, mode } = event;
  const writes = activity === "implementing" && tool !== undefined && FILE_TOOLS.has(tool);
  const before = subagentId ? interns.get(subagentId)?.activity : state.activity;
  const done = WRITING.has(before) || (before !== activity && isResting(activity));
  const next = {
    ...state,
    files: state.files + (writes ? 1 : 0),
    workDone: state.workDone + (writes || done ? 1 : 0),
  };
  if (subagentId) {
    // One that is gone may still be told of.
    const intern = interns.get(subagentId);
    if (intern) interns.set(subagentId, { ...intern, activity, detail });
    return next;
  }
  return { ...next, activity, detail, cutOff: event.cutOff, mode: mode || state.mode };
}

/** The world after one event; only the event's agent has a new entry. */
export function applyEvent(world: WorldState, event: AgentEvent): WorldState {
  const old: AgentState = world.get(event.agentId) ?? { activity: "idle", interns: new Map(), ...UNTOLD };
  const interns = new Map(old.interns);
  let state: AgentState = { ...old, interns, sessionId: event.sessionId };
  if (old.sessionId && old.sessionId !== event.sessionId) state = { ...state, tasks: [], plan: null, planSteps: [] };

  switch (event.type) {
    case "mode":
      state.mode = event.mode;
      break;
    case "plan":
      state.plan = event.plan;
      state.planSteps = event.steps;
      break;
    case "task":
      state.tasks = foldTask(state.tasks ?? [], event);
      break;
    case "activity":
      state = foldActivity(state, interns, event);
      break;
    case "subagent-start":
      if (!interns.has(event.subagentId))
        interns.set(event.subagentId, { type: event.subagentType, activity: "thinking" });
      break;
    case "subagent-stop":
      interns.delete(event.subagentId);
      state.workDone++;
      break;
    case "session-end":
      state = { ...state, activity: "asleep", detail: undefined, interns: new Map(), files: 0 };
      state.workDone++;
      break;
    case "session-start":
      break;
  }
  // Who stopped it knows.
  if (ON_TASK.has(doing(old)) && isResting(doing(state)) && !state.cutOff) state.ended++;
  return new Map(world).set(event.agentId, state);
}

/** What it does, in a word: its turn may be over, and its subagents go on. */
export const doing = ({ activity, interns }: Pick<AgentState, "activity" | "interns">): AgentActivity =>
  isResting(activity) && interns.size > 0 ? "delegating" : activity;

export function placeFor(activity: AgentActivity, intern: boolean, mode?: string, reading = false): PlaceWord {
  if (intern) return "intern";
  if (activity === "asleep") return "gone";
  if (isTurnOver(activity)) return "lounge";
  if (reading) return "shelf";
  return mode === "plan" ? "whiteboard" : "desk";
}

/** The agent or one of its subagents is at something: files may change. */
export function isAtWork(state?: AgentState): boolean {
  return state !== undefined && (WORKING.has(state.activity) || state.interns.size > 0);
}

/** Its program's end would cut something off: a turn, or the work of its subagents. */
export function isBusy(state?: AgentState): boolean {
  return state !== undefined && (!isTurnOver(state.activity) || state.interns.size > 0);
}

/** As long as nothing is known of it, it sleeps. */
export const isAsleep = (state?: AgentState): boolean => !state || state.activity === "asleep";

export function roleOf(state: AgentState): "boss" | "senior" {
  return state.interns.size ? "boss" : "senior";
}

/** As many whole words as there is room for, or the beginning of a long one. */
export function fitting(text: string, most: number): string {
  if (text.length <= most) return text;
  const whole = text.slice(0, most + 1).replace(/[^\p{L}\p{N}]+[\p{L}\p{N}]*$/u, "");
  return whole.length >= most / 2 ? whole.slice(0, most) : text.slice(0, most);
}

export const readingCaption = (item: string): string => fitting(`read ${item}`, 20);
