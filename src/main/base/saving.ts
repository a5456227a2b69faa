// Whether the home folder takes anything. Its list of running agents is written every other second, and tells.
import { reasonOf } from "../../shared/failure";
import { createNews } from "../../shared/news";

let trouble = "";
export const savingNews = createNews<{ changed(why: string): void }>();
/** Why nothing can be saved; empty while it can. */
export const savingTrouble = (): string => trouble;

/** How the last write went. */
export function noteSaving(error?: unknown): void {
  const why = error ? reasonOf(error) : "";
  if (why === trouble) return;
  trouble = why;
  savingNews.tell("changed", why);
}
