// What one hook call of the program means to the office.
import { dirname } from "node:path";
import type { AgentActivity } from "../../../shared/agents";
import type {
  ActivityEvent,
  AgentEvent,
  AskQuestion,
  BackgroundWork,
  Parcel,
  TaskStatus,
} from "../../../shared/events";
import { baseName } from "../../../shared/paths";
import { sentOff } from "../shared/sentOff";
import { type Json, recordOf, textOf, wordOf } from "./json";

/**
 * Omit on a union keeps just the fields that its members share. The condition makes TypeScript
 * apply it to one member at a time, so a plan keeps its steps and a task its status.
 */
type WithoutAgent<E> = E extends unknown ? Omit<E, "agentId"> : never;
type HookEvent = WithoutAgent<AgentEvent>;

/**
 * The first row that lists the tool decides. A tool in no row, such as one of an MCP server,
 * counts as thinking.
 */
const ACTIVITY_OF: [tools: string[], activity: AgentActivity][] = [
  [["Read", "Grep", "Glob", "WebFetch", "WebSearch", "LSP", "ToolSearch"], "researching"],
  [["Edit", "Write", "NotebookEdit"], "implementing"],
  [["Agent", "Task"], "delegating"],
  [["Bash"], "running"],
];
/** For these tools the program has menus of its own, for which the app has cards of their own. */
export const OWN_MENUS: Record<string, string> = {
  ExitPlanMode: "plan ready for review",
  AskUserQuestion: "has a question for you",
};
const TASK_STATUSES: readonly TaskStatus[] = ["pending", "in_progress", "completed", "deleted"];
/**
 * Cuts by length without a mark that something is missing, so it suits the status line but not a
 * card on which somebody decides.
 */
const MAX_DETAIL = 60;
const MAX_STEPS = 8;

/** The program's config folder has its conversations, by projects. */
export function configFolderOf(payload: Json): string | undefined {
  // Three steps up: /home/.claude/projects/shop/s.jsonl gives /home/.claude. A transcript at
  // another depth would give a wrong folder.
  const transcript = textOf(payload.transcript_path);
  return transcript && dirname(dirname(dirname(transcript)));
}

export const activityFor = (tool: string): AgentActivity =>
  ACTIVITY_OF.find(([tools]) => tools.includes(tool))?.[1] ?? "thinking";

/** A tool call in a few words, for the line that says what an agent does. */
export function describeTool(input: unknown): string | undefined {
  const { to, message, file_path, notebook_path, command, pattern, query, url, description } = recordOf(input);
  // Both fields have to be text. This comes first, so a message is shown with its receiver even if
  // the input has other fields that would do.
  if (textOf(to) !== undefined && textOf(message) !== undefined) return `→ ${to}: ${message}`.slice(0, MAX_DETAIL);
  const file = wordOf(file_path) ?? wordOf(notebook_path);
  // A file goes by its bare name. Otherwise the order of the list decides: a Bash call with a
  // command and a description shows the command.
  const words =
    (file && baseName(file)) ?? [command, pattern, query, url, description].map(textOf).find((it) => it !== undefined);
  return words?.slice(0, MAX_DETAIL);
}

/** Everything a tool is about to do: nobody should allow a command whose end is hidden. */
export function wholeCall(tool: string, input: unknown): string {
  const fields = recordOf(input);
  const { file_path, notebook_path, command, url } = fields;
  // The tools of MCP servers name their fields as they like, so one called url must not hide the
  // rest there: these calls get the full list of fields. For other tools the first path, command
  // or address found stands alone.
  const known = tool.startsWith("mcp__")
    ? undefined
    : [file_path, notebook_path, command, url].map(wordOf).find(Boolean);
  // Text stays without quotes, so { name: "a", count: 2 } becomes the lines "name: a" and "count:
  // 2".
  const written = (value: unknown) => textOf(value) ?? JSON.stringify(value);
  const text =
    known ??
    Object.entries(fields)
      .map(([name, value]) => `${name}: ${written(value)}`)
      .join("\n");
  // An input without fields gives no text, and then the tool's name has to do.
  return text || tool;
}

export function questionsOf(raw: unknown): AskQuestion[] {
  if (!Array.isArray(raw)) return [];
  return raw.map(recordOf).flatMap(({ question, header, options, multiSelect }) => {
    // An option without a label is dropped, since the label is what the person picks.
    const labelled = (Array.isArray(options) ? options.map(recordOf) : []).flatMap(({ label, description }) =>
      wordOf(label) ? [{ label: label as string, description: textOf(description) ?? "" }] : [],
    );
    // A question that has lost its options goes too, so callers can count on at least one.
    if (!wordOf(question) || labelled.length === 0) return [];
    const asked = { question: question as string, header: textOf(header) ?? "", options: labelled };
    return [{ ...asked, multiSelect: multiSelect === true }];
  });
}

function backgroundOf(tasks: unknown, scheduled: unknown): BackgroundWork {
  // Tasks that have ended may still be listed; they must not count as work that goes on.
  const running = (Array.isArray(tasks) ? tasks.map(recordOf) : []).filter(({ status }) => status === "running");
  const subagents = running.filter(({ type }) => type === "subagent").map(({ id }) => String(id));
  // A pause of its own ends with the program. What repeats comes back with the conversation, and so does a time to come.
  const wakes = (Array.isArray(scheduled) ? scheduled.map(recordOf) : []).map(
    ({ loop, recurring, next_fire_at: at }) =>
      loop === true ? 0 : recurring === false && typeof at === "number" ? at : Number.MAX_SAFE_INTEGER,
  );
  // Whatever runs and is no subagent counts as a command: three running tasks with one subagent
  // give 2. The earliest wake wins, so a single loop makes it 0. With nothing scheduled the field
  // is left out, as Math.min of nothing would be Infinity.
  return {
    subagents,
    commands: running.length - subagents.length,
    ...(wakes.length > 0 && { wakesUntil: Math.min(...wakes) }),
  };
}

/**
 * Takes numbered and bulleted lines at any indent and skips headings and prose: "1. **Add** tests"
 * gives "Add tests". A step of nothing but markup is empty after the cleaning, so the filter has
 * to come after it and before the cut to MAX_STEPS.
 */
export function planSteps(plan: string): string[] {
  return plan
    .split("\n")
    .flatMap((line) => line.match(/^\s*(?:\d+[.)]|[-*])\s+(.+)$/)?.[1] ?? [])
    .map((step) => step.replace(/\*\*|__|`/g, "").trim())
    .filter(Boolean)
    .slice(0, MAX_STEPS);
}

/**
 * Gives null for a report without a session or hook name and for hooks that the switch doesn't
 * know, such as Notification; callers have to expect that.
 */
export function normalize(payload: Json): HookEvent | null {
  const sessionId = wordOf(payload.session_id);
  const hook = wordOf(payload.hook_event_name);
  if (!sessionId || !hook) return null;
  const subagentId = wordOf(payload.agent_id);
  const mode = wordOf(payload.permission_mode);
  const input = recordOf(payload.tool_input);

  type More = Partial<Pick<ActivityEvent, "tool" | "detail" | "target" | "background" | "sent">>;
  const activity = (word: AgentActivity, more: More = {}): HookEvent => {
    // Drops what is undefined or empty, so a consumer finds a field either filled or absent.
    const details = Object.fromEntries(Object.entries({ ...more, mode, subagentId }).filter(([, value]) => value));
    return { type: "activity", sessionId, activity: word, ...details };
  };

  switch (hook) {
    case "PreToolUse": {
      const tool = textOf(payload.tool_name) ?? "unknown";
      if (tool === "ExitPlanMode") {
        const plan = textOf(input.plan) ?? "";
        return { type: "plan", sessionId, plan, steps: planSteps(plan) };
      }
      if (tool === "AskUserQuestion") return { type: "question", sessionId, questions: questionsOf(input.questions) };
      const target = tool === "SendMessage" ? textOf(input.to) : undefined;
      return activity(activityFor(tool), { tool, detail: describeTool(payload.tool_input), target });
    }
    case "PostToolUse":
      // Tasks are read after the call because a new one gets its id in the response.
      if (payload.tool_name === "TaskCreate") return taskMade(sessionId, input, recordOf(payload.tool_response));
      if (payload.tool_name === "TaskUpdate") return taskChanged(sessionId, input, recordOf(payload.tool_response));
      // What a subagent's command sent off is not reported.
      return activity("thinking", { sent: subagentId ? undefined : sentBy(payload) });
    case "PostToolUseFailure":
    case "UserPromptSubmit":
      return activity("thinking");
    case "Stop":
      return activity("idle", { background: backgroundOf(payload.background_tasks, payload.session_crons) });
    case "StopFailure":
      return activity("blocked", {
        detail: (wordOf(payload.error) ?? wordOf(payload.error_type) ?? "error").replaceAll("_", " "),
      });
    case "PreCompact":
      return activity("compacting", {
        detail: payload.trigger === "manual" ? "compacting on request" : "context full, compacting",
      });
    case "PostCompact":
      // A compaction on request leaves nothing to go on with; one that a full context forced
      // happens amid a turn, which then continues.
      return activity(payload.trigger === "manual" ? "idle" : "thinking");
    case "SubagentStart": {
      const subagentType = textOf(payload.agent_type) ?? "agent";
      return subagentId ? { type: "subagent-start", sessionId, subagentId, subagentType } : null;
    }
    case "SubagentStop":
      return subagentId ? { type: "subagent-stop", sessionId, subagentId } : null;
    case "SessionStart":
      return { type: "session-start", sessionId };
    case "SessionEnd":
      return { type: "session-end", sessionId };
    default:
      return null;
  }
}

/** Only a command that has ended well tells: one in the background has only begun. */
function sentBy({ tool_name, tool_input, tool_response }: Json): Parcel | undefined {
  const { interrupted, backgroundTaskId } = recordOf(tool_response);
  const command = textOf(recordOf(tool_input).command);
  if (tool_name !== "Bash" || command === undefined || interrupted === true || backgroundTaskId) return undefined;
  return sentOff(command);
}

/**
 * Without an id later changes could not be matched to the task, so there is no event. The
 * response's subject goes before the one asked for.
 */
function taskMade(sessionId: string, input: Json, response: Json): HookEvent | null {
  const task = recordOf(response.task);
  const id = wordOf(task.id);
  const subject = textOf(task.subject) ?? textOf(input.subject) ?? "";
  return id ? { type: "task", sessionId, id, ...(subject && { subject }), status: "pending" } : null;
}

/**
 * The response goes before the input, as it tells what was really changed. A status outside the
 * known ones is left out, so an event may carry just the id.
 */
function taskChanged(sessionId: string, input: Json, response: Json): HookEvent | null {
  const id = wordOf(response.taskId) ?? wordOf(input.taskId);
  if (!id) return null;
  const subject = wordOf(input.subject);
  const to = recordOf(response.statusChange).to ?? input.status;
  const status = TASK_STATUSES.find((known) => known === to);
  return { type: "task", sessionId, id, ...(subject && { subject }), ...(status && { status }) };
}
