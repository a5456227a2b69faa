/** What agents do on the todo board, each with a tool of its own. */
export const TODO_CALLS = ["list", "search", "get", "add", "claim", "done", "update"] as const;
export type TodoCallKind = (typeof TODO_CALLS)[number];

/** With which a project's builder makes its workflows. */
export const BUILDER_TOOLS = ["workflow_list", "workflow_get", "workflow_history", "workflow_propose"] as const;

/** The office's own tools, by what they are for. */
const FAMILIES = {
  colleagues: ["list_agents", "send_message"],
  broadcast: ["broadcast_message"],
  subagents: ["spawn_subagent", "await_subagents", "stop_subagent"],
  memory: ["remember", "recall"],
  library: ["library_index", "library_get", "library_search", "library_skip"],
  todos: TODO_CALLS.map((kind) => `todo_${kind}` as const),
  chatMod: [
    "chat_mod_guide",
    "chat_mod_get",
    "chat_mod_write",
    "app_ui_outline",
    "app_ui_readings",
    "app_ui_screenshot",
  ],
  workflows: ["task_begin", "plan_submit", "step_done", "step_reopen", "skip_steps", "task_end", "task_done"],
  builder: BUILDER_TOOLS,
} as const;

/** Who offers them and who tells of their calls go by these names. */
export type OfficeToolNames = { [Family in keyof typeof FAMILIES]: (typeof FAMILIES)[Family][number] };
export type OfficeToolName = OfficeToolNames[keyof OfficeToolNames];

/** A tool's name in a text that agents read stands as `${TOOL.name}`: so it can't keep one that is no more. */
export const TOOL = Object.fromEntries(
  Object.values(FAMILIES).flatMap((names) => names.map((name) => [name, name])),
) as { readonly [Name in OfficeToolName]: Name };

/** Whether a call is one of this tool: by its name alone, or after that of its server. */
export const isCallOf = (tool: OfficeToolName, name: string): boolean => name === tool || name.endsWith(`__${tool}`);
