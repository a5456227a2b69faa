// What the library adds to prompts: written and known again here.
import { TOOL } from "../../shared/mcp/office";

/** Items and when each applies, for an agent that may have forgotten. */
export const CATALOG_HEAD = `Library items and when each applies. Read one with ${TOOL.library_get}(id) before the task it covers.`;
const DECIDE = "Decide silently which of these apply to this request";

/** When a rule says nothing of it. */
export const SOME_TIME = "when it applies";

export const reminderOf = (items: readonly { id: string; when: string }[]): string =>
  `Reminder: ${items.map(({ id, when }) => `${id} (${when})`).join("; ")}.`;

/** Makes the agent judge; `id` when there is only one rule to read. */
export const requestToDecide = (id?: string): string =>
  ` ${DECIDE}; do not mention this in your reply. If one does, read it first with ${TOOL.library_get}(${id ? `'${id}'` : "id"}). If you pass over one that could plausibly apply, call ${TOOL.library_skip}(id, reason); say nothing about the rest.`;

/** The sentences that say when may hold anything, brackets too. */
const REMINDER = new RegExp(String.raw`^Reminder: [\w.-]+ \([^\n]*\)\.(?:\n|$| ${DECIDE})`);

/** The text is the library's rulebook, which goes along with a prompt: when each of its items applies. */
export const isRulebook = (text: string): boolean => REMINDER.test(text) || text.startsWith(CATALOG_HEAD.slice(0, 36));
