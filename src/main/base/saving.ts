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

const RETRY_MS = 5_000;
const failing = new Set<() => void>();

/** Saves what is in use in any case. While the disk is full it stays in memory, and is tried again: nothing else may follow. */
export function quietly(save: () => void): void {
  try {
    save();
    failing.delete(save);
  } catch (error) {
    if (failing.has(save)) return;
    console.error("saving:", error);
    failing.add(save);
    const again = setInterval(() => {
      quietly(save);
      if (!failing.has(save)) clearInterval(again);
    }, RETRY_MS).unref();
  }
}
