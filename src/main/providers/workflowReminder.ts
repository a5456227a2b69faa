// What goes along with each message where workflows are on: written and known again here.
import { TOOL } from "../../shared/mcp/office";

export const WORKFLOW_REMINDER = `Before acting: if this request changes code or takes several steps, call ${TOOL.task_begin} first (follow_up: true only for more work on the task you just finished, not for a different piece of work), and ${TOOL.task_done} when it is finished. Skip both for a question, a typo, a tiny edit, or a read-only check or lookup that changes no files: a workflow is for work that changes files and ships.`;

export const WORKFLOW_OPEN_REMINDER = `A task is open. If this message asks for more work on it, call ${TOOL.task_begin} with a short title for that work so it is tracked as added work; do not just reopen steps or fold it in without saying so. If it only answers a question or comments, ignore this.`;

/** The text is what goes along with each message where workflows are on. */
export const isWorkflowReminder = (text: string): boolean =>
  text.startsWith(WORKFLOW_REMINDER) || text.startsWith(WORKFLOW_OPEN_REMINDER);
