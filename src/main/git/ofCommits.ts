// What git tells of whole commits and of nothing else never changes: who asks all day, for each agent, starts no program for
// the same answer again.
import { steadyNow } from "../base/clock";
import { gitFolders, mayRewritePast } from "./gitFiles";

/** Each commit is named by its whole id. */
type Question<T> = (folder: string, ...commits: string[]) => Promise<T>;

/** Branches move on, and an answer may hold thousands of commits: what nobody has asked for so long is of the past. */
const KEPT_MS = 300_000;

/** The same question, which remembers what is asked again and again. Its answers may go by nothing but the commits. */
export function ofCommits<T>(ask: Question<T>): Question<T> {
  /** What was asked for last stands last. */
  const answers = new Map<string, { answer: Promise<T>; askedAt: number }>();
  return async (folder, ...commits) => {
    const folders = await gitFolders(folder);
    if (!folders || (await mayRewritePast(folders))) return ask(folder, ...commits);
    const now = steadyNow();
    for (const [old, { askedAt }] of answers) {
      if (now - askedAt < KEPT_MS) break;
      answers.delete(old);
    }
    const key = [folders.common, ...commits].join("\n");
    const answer = answers.get(key)?.answer ?? ask(folder, ...commits);
    answers.delete(key);
    answers.set(key, { answer, askedAt: now });
    answer.catch(() => answers.delete(key));
    return answer;
  };
}
