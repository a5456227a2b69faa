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
  | `todo_${"list" | "search" | "get" | "add" | "claim" | "done" | "update"}`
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
