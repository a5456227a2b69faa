// What git tells of whole commits and of nothing else never changes: who asks all day, for each agent, starts no program for
// the same answer again.
import { join } from "node:path";
import { isFile } from "../base/files";
import { gitFolders } from "./gitFiles";

/** Each commit is named by its whole id. */
type Question<T> = (folder: string, ...commits: string[]) => Promise<T>;

const KEPT = 200;

/** The same question, which remembers its last answers. Those may go by nothing but the commits. */
export function ofCommits<T>(ask: Question<T>): Question<T> {
  const answers = new Map<string, Promise<T>>();
  return async (folder, ...commits) => {
    const common = (await gitFolders(folder))?.common;
    // A shallow repository may still get more of its past.
    if (!common || isFile(join(common, "shallow"))) return ask(folder, ...commits);
    const key = [common, ...commits].join("\n");
    const answer = answers.get(key) ?? ask(folder, ...commits);
    answers.delete(key);
    answers.set(key, answer);
    if (answers.size > KEPT) answers.delete(answers.keys().next().value!);
    answer.catch(() => answers.delete(key));
    return answer;
  };
}
