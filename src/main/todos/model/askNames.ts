// A small model's name for a finished request, and the list it belongs in: the task still has the person's own words.

import { isGenericList } from "../../../shared/todos/lists";
import { listFrom, objectIn, titleFrom } from "../../../shared/todos/modelAnswer";
import { clipped } from "../../../shared/words";

interface NamingInput {
  /** The message that the task was made from. */
  request: string;
  /** What the agent said when it finished. */
  reply: string;
  /** The subjects of its commits. */
  commits: readonly string[];
  lists: readonly string[];
  /** The part of the project that its files belong to. */
  area?: string;
}

export interface Naming {
  title: string;
  list?: string;
}

export function tidyPrompt({ request, reply, commits, lists, area }: NamingInput): string {
  const existing = lists.length > 0 ? `Existing lists: ${lists.slice(0, 8).join(", ")}.` : "There are no lists yet.";
  const files = area ? ` Its files point to ${area}: use it unless the request clearly belongs elsewhere.` : "";
  const subjects = commits.slice(0, 6).map((subject) => clipped(subject.trim(), 120));
  return [
    `You file finished work on a project's todo board. Read the request, what the agent said when it finished, and its commits. Answer with JSON only: {"title":"...","list":"..."}`,
    `"title": one line of at most 70 characters that starts with a verb and says what was done or decided. Not the person's words, and not a question.`,
    `"list": the part of the project it belongs to, in one or two words, such as Chat, Library, Settings, Checkout or Search. ${existing} Use an existing list when one fits, and make a new area only when none does. Never use the app's own name, Application, Misc, Other, General, Requests or Tasks.${files}`,
    `Request: ${clipped(request.trim(), 700)}`,
    `Agent said: ${clipped(reply.trim(), 900)}`,
    subjects.length > 0 && `Commits: ${subjects.join(" | ")}`,
  ]
    .filter(Boolean)
    .join("\n");
}

export function parseTidy(answer: string): Naming | undefined {
  const said = objectIn(answer);
  const title = titleFrom(said?.title);
  if (!title) return undefined;
  const list = listFrom(said?.list);
  return { title, ...(list && !isGenericList(list) && { list }) };
}
