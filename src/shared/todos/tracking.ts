// What agents are told about the board, and what that costs.
import { TOOL } from "../mcp/office";

export type TrackingMode = "deferred" | "full";

const KINDS = "feature, bug, research, design, chore, test or release";
const CLOSING =
  "Name a task as todo#N in your replies so it links to the board. Keep tasks in lists by feature (Library, Chat, " +
  "Settings…), never the app itself and never a catch-all. Before work that may have been done before, search the " +
  `finished tasks with ${TOOL.todo_search}; when you finish one, say how in ${TOOL.todo_done}.`;

const HINTS: Record<TrackingMode, string> = {
  full:
    "This project keeps a todo board the person watches. The app makes a task for you, in the background, when the " +
    "person's message is implementation or research work: new work, a correction or a bug fix (a part of the task it " +
    `belongs to); a question or chat makes none. Work on it, add a task with ${TOOL.todo_add} (with a label for the kind of ` +
    `work: ${KINDS}) for anything you split off or put off on purpose, and ` +
    `call ${TOOL.todo_done} with a one-line note only once its change is pushed (when the ` +
    "person told you to push, tested or not) or has been tested, by you or by them, not when the code is merely " +
    `written: until then leave it doing (${TOOL.todo_update} with status blocked and a reason if you cannot). A push, a pull ` +
    "request or a fix to the review of a task on the board is part of that task: pass parent, its number. A question " +
    "or research is done when answered.",
  deferred:
    "This project keeps a todo board the person watches. When something is put off or left out on purpose (by you or " +
    `by them), record it with ${TOOL.todo_add}, with a label for the kind of work (${KINDS}) and the reason in the notes, so it ` +
    "is not forgotten. Add other tasks only when asked.",
};

/** The paragraph with which an agent's conversation begins: each pays for it, so it is short. */
export const trackingHint = (mode: TrackingMode): string => `${HINTS[mode]} ${CLOSING}`;

const tokens = (text: string): number => Math.ceil(text.length / 4);

/** The call that finishes a task, and its reply. */
const DONE_CALL_TOKENS = 120;

const WORKLOADS = [
  { label: "A short task", requests: 3 },
  { label: "A normal session", requests: 12 },
  { label: "A long day", requests: 50 },
];

/** About how many tokens a way of tracking adds to an agent's context. */
export function trackingCost(mode: TrackingMode) {
  const opening = tokens(trackingHint(mode));
  const perRequest = mode === "full" ? DONE_CALL_TOKENS : 0;
  const workloads = WORKLOADS.map((load) => ({ ...load, tokens: opening + load.requests * perRequest }));
  return {
    /** Paid once for each conversation. */
    opening,
    perRequest,
    workloads,
  };
}
