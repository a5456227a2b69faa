/** What agents do on the todo board, each with a tool of its own. */
export const TODO_CALLS = ["list", "search", "get", "add", "claim", "done", "update"] as const;
export type TodoCallKind = (typeof TODO_CALLS)[number];

/** With which a project's builder makes its workflows. */
export const BUILDER_TOOLS = ["workflow_list", "workflow_get", "workflow_history", "workflow_propose"] as const;

/** The names of the office's own tools, by what they are for: who offers them and who tells of their calls go by these. */
export interface OfficeToolNames {
  colleagues: "list_agents" | "send_message";
  broadcast: "broadcast_message";
  subagents: "spawn_subagent" | "await_subagents" | "stop_subagent";
  memory: "remember" | "recall";
  library: `library_${"index" | "get" | "search" | "skip"}`;
  todos: `todo_${TodoCallKind}`;
  chatMod: `chat_mod_${"guide" | "get" | "write"}` | `app_ui_${"outline" | "readings" | "screenshot"}`;
  workflows: "task_begin" | "plan_submit" | "step_done" | "step_reopen" | "skip_steps" | "task_end" | "task_done";
  builder: (typeof BUILDER_TOOLS)[number];
}
export type OfficeToolName = OfficeToolNames[keyof OfficeToolNames];

/** Whether a call is one of this tool: by its name alone, or after that of its server. */
export const isCallOf = (tool: OfficeToolName, name: string): boolean => name === tool || name.endsWith(`__${tool}`);
