/** What agents do on the todo board, each with a tool of its own. */
export const TODO_CALLS = ["list", "search", "get", "add", "claim", "done", "update"] as const;
export type TodoCallKind = (typeof TODO_CALLS)[number];

/** The office's own tools by name: who offers them and who tells of their calls go by these. */
export type OfficeToolName =
  | "list_agents"
  | "send_message"
  | "broadcast_message"
  | "spawn_subagent"
  | "await_subagents"
  | "stop_subagent"
  | "remember"
  | "recall"
  | `library_${"index" | "get" | "search" | "skip"}`
  | `todo_${TodoCallKind}`
  | "task_begin"
  | "plan_submit"
  | "step_done"
  | "step_reopen"
  | "skip_steps"
  | "task_done"
  | "task_end"
  | `workflow_${"list" | "get" | "history" | "propose"}`
  | `chat_mod_${"guide" | "get" | "write"}`
  | `app_ui_${"outline" | "readings" | "screenshot"}`;

/** Whether a call is one of this tool: by its name alone, or after that of its server. */
export const isCallOf = (tool: OfficeToolName, name: string): boolean => name === tool || name.endsWith(`__${tool}`);
