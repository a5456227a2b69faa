// Which of the messages that an agent gets ask for work, and what such a request is called.

import { parseFormAnswer } from "../formAnswer";
import { noReplyTail, OFFICE_MARK, parseAgentMail } from "../mail";
import { TOOL } from "../mcp/office";
import { isOffices } from "../workflows/workflowMessage";
import { DONE_BEFORE } from "./search";

const anyOf = (phrases: readonly string[]): string =>
  [...phrases].sort((one, other) => other.length - one.length).join("|");

/** The start of a message that nobody typed. */
const SYSTEM = new RegExp(
  `^<(?:${anyOf([
    ...["task-notification", "system-reminder", "local-command-[a-z]+", "command-name", "command-message"],
    ...["command-args", "bash-input", "bash-stdout", "bash-stderr", "user-prompt-submit-hook"],
  ])})\\b`,
  "i",
);

/** Approvals and polite words before what is asked for. */
const LEAD = new RegExp(
  `^(?:${anyOf([
    ...["not yet", "yes", "yep", "yeah", "ok", "okay", "sure", "great", "good", "nice", "cool", "thank", "thanks"],
    ...["thank you", "these are good", "that works", "that is good", "looks good", "looks good to me", "lgtm"],
    ...["go ahead", "do it", "continue", "proceed", "please", "pls", "kindly", "can you", "could you", "would you"],
    ...["will you", "i want you to", "i would like you to", "we need to", "lets", "let's"],
  ])})\\b[\\s,.!:;-]*`,
  "i",
);
const LEADS_MAX = 6;

const GIT_ONLY = new RegExp(
  `^(?:(?:and|then|also) )*(?:${anyOf([
    ...["commit", "merge", "push", "pull", "rebase", "deploy", "tag", "fetch", "checkout", "stash", "squash"],
    ...["cherry-pick", "force-push", "force push", "open (?:a |the )?(?:pr|pull request)"],
  ])})\\b`,
  "i",
);

const WORK_AFTER = new RegExp(
  `^(?:(?:and|then|also|now) )*(?:${anyOf([
    ...["add(?! to\\b)", "fix", "implement", "build", "create", "write", "make", "change", "update", "refactor"],
    ...["remove", "delete", "test", "run", "investigate", "look", "check", "explain", "why", "how", "what", "find"],
    ...["debug", "resolve"],
  ])})\\b`,
  "i",
);

/** Words with which the person puts something off. */
const DEFER = new RegExp(
  `\\b(?:${anyOf([
    ...["later", "for now", "not now", "defer", "deferred", "backlog", "next time", "another time", "come back to"],
    ...["park (?:it|that|this)", "leave (?:it|that|this) for", "skip (?:it |that |this )?for now", "not yet"],
    ...["not today", "tomorrow"],
  ])})\\b`,
  "i",
);

/** So short an order of git's work may hold no other. */
const ORDER_WORDS = 25;
const FEWEST_WORDS = 4;

export const isSystemMessage = (text: string): boolean => SYSTEM.test(text.trim());

/** The app wrote it into the conversation; mail is from an agent. */
export function isAppLine(text: string): boolean {
  const line = text.trim();
  const mark = OFFICE_MARK.trimEnd();
  if (line.startsWith(mark)) return !line.startsWith(`${mark} Message from `);
  return line.startsWith("[Subagent hand-back]") || isOffices(line);
}

/** The message's own words: what it asks for. */
function ask(prompt: string): string {
  let words = prompt.trim();
  for (let left = LEADS_MAX; left > 0 && LEAD.test(words); left--) words = words.replace(LEAD, "");
  return words.trim();
}

function isWork(prompt: string): boolean {
  if (prompt.trim().startsWith("/") || isSystemMessage(prompt)) return false;
  const words = ask(prompt).split(/\s+/).filter(Boolean);
  if (words.length < FEWEST_WORDS) return false;
  if (words.length > ORDER_WORDS) return true;
  const [first, ...later] = words.join(" ").split(/[,;]\s*| (?=(?:and|then) )/i);
  return !GIT_ONLY.test(first!) || later.some((part) => WORK_AFTER.test(part.trim()));
}

/** What a message asks for, and the agent whose mail it is; undefined when it is no request. */
export function requestText(prompt: string): { text: string; from?: string } | undefined {
  // An answer belongs to the work that the agent asked about, and may hold a password.
  if (isSystemMessage(prompt) || parseFormAnswer(prompt)) return undefined;
  const mail = parseAgentMail(prompt.trim());
  if (mail ? prompt.includes(noReplyTail) : isAppLine(prompt)) return undefined;
  const text = mail?.body ?? prompt;
  return isWork(text) ? { text, ...(mail && { from: mail.from }) } : undefined;
}

const TAG = /<\/?[a-z_][\w-]*(?:\s[^<>]*)?>/gi;
const MENTION = /@"[^"]*"/g;
const FIRST_SENTENCE = /^.{12,}?[.?!](?=\s|$)/;
const TITLE_LENGTH = 80;
const TITLE_LEAST = 30;

/** What a request is called until somebody finds a better name. */
export function requestTitle(prompt: string): string {
  const lines = prompt.replace(TAG, "\n").split("\n");
  const line = lines.map((each) => each.replace(MENTION, "").trim()).find((each) => each && !each.startsWith(">"));
  if (!line) return "Request";
  const words = ask(line) || line;
  const sentence = FIRST_SENTENCE.exec(words)?.[0] ?? words;
  if (sentence.length <= TITLE_LENGTH) return sentence;
  const cut = sentence.slice(0, TITLE_LENGTH);
  const space = cut.lastIndexOf(" ");
  return `${(space >= TITLE_LEAST ? cut.slice(0, space) : cut).trimEnd()}…`;
}

const PUTS_OFF = `If this puts something off, record it with ${TOOL.todo_add} so it is not forgotten.`;

/** What an agent is told beside a message that puts something off. */
export const reminderLine = (prompt: string): string => (!isOffices(prompt) && DEFER.test(prompt) ? PUTS_OFF : "");

/** The text is what goes along with a message about tasks on the board. */
export const isTodoReminder = (text: string): boolean => text.startsWith(PUTS_OFF) || text.startsWith(DONE_BEFORE);
