// The tidy of a board: a small model reads all titles, the person looks at the plan made of that, and once it is applied
// it can be undone as long as nobody changes the board.
import { createHash } from "node:crypto";
import { existsSync, rmSync } from "node:fs";
import { dirname } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { isRecord } from "../../shared/clean";
import { Refusal } from "../../shared/refusal";
import type { Todo, TodoBoard } from "../../shared/todos/board";
import {
  areasOf,
  type CleanupAnswer,
  cleanupPrompt,
  parseCleanup,
  planTidy,
  type TidyPlan,
  type TidyResult,
} from "../../shared/todos/cleanup";
import { readJson, writeJson } from "../base/files";
import { inPieces } from "../base/pieces";
import { boardFile } from "./boardFile";
import { type Boards, FORMAT } from "./boards";
import { tidied } from "./tidied";

/** So many titles are in one question. */
const TIDY_BATCH = 60;

interface TidyDeps {
  boards: Pick<Boards, "board" | "change" | "beside">;
  /** Whether a small model can be asked now. */
  canAsk(): Promise<boolean>;
  ask(folder: string, prompt: string): Promise<string>;
}

export type Tidy = ReturnType<typeof createTidy>;

export function createTidy({ boards, canAsk, ask }: TidyDeps) {
  /** The projects whose reading is to stop. */
  const stopped = new Set<string>();
  const noteOf = (folder: string) => boards.beside(folder, ".json.last-tidy.json");

  /** The copy that the last tidy took, and what the board was like after it. */
  function lastTidy(folder: string): { backup: string; after: string } | undefined {
    const note = readJson(noteOf(folder));
    const { backup, after } = isRecord(note) ? note : {};
    if (typeof backup !== "string" || typeof after !== "string") return undefined;
    return dirname(backup) === dirname(noteOf(folder)) && existsSync(backup) ? { backup, after } : undefined;
  }

  return {
    /** Reads all titles and changes nothing. */
    async tidyPlan(folder: string, onProgress: (done: number, total: number) => void): Promise<TidyPlan> {
      if (!(await canAsk())) throw new Refusal("No model is ready to ask: connect Claude.");
      const { todos } = await boards.board(folder);
      const areas = areasOf(todos);
      const total = Math.ceil(todos.length / TIDY_BATCH);
      const answers: CleanupAnswer[] = [];
      let failed = 0;
      stopped.delete(folder);
      onProgress(0, total);
      for (let batch = 0; batch < total; batch++) {
        if (stopped.delete(folder)) throw new Refusal("Cancelled.");
        const rows = todos.slice(batch * TIDY_BATCH, (batch + 1) * TIDY_BATCH);
        try {
          const answer = await ask(folder, cleanupPrompt(rows, areas));
          // An empty list says that nothing is to be tidied; other words say nothing.
          if (!/\[[\s\S]*\]/.test(answer)) throw new Error(`no list in "${answer.slice(0, 80)}"`);
          answers.push(
            ...parseCleanup(
              answer,
              rows.map(({ id }) => id),
            ),
          );
        } catch (error) {
          console.error("todos: a tidy's question:", error);
          failed += 1;
        }
        onProgress(batch + 1, total);
      }
      if (total > 0 && failed === total) throw new Refusal("The model did not answer.");
      return planTidy(todos, answers);
    },

    /** Takes effect before the next question. */
    cancelTidy: (folder: string): void => void stopped.add(folder),

    async applyTidy(folder: string, plan: TidyPlan): Promise<TidyResult> {
      const backup = boards.beside(folder, `.before-tidy-${new Date().toISOString().replace(/[:.]/g, "-")}.json`);
      const copy = boardFile(backup);
      for (;;) {
        const before = await boards.board(folder);
        await copy.write(before, { format: FORMAT });
        const result = await boards.change<{ board: TodoBoard; counts?: Omit<TidyResult, "backup"> }>(folder, (now) => {
          // Somebody changed the board while it was copied: the undo would lose that.
          if (now !== before) return { board: now };
          const { board, ...counts } = tidied(now, plan, Date.now());
          return { board, counts };
        });
        if (!result.counts) continue;
        writeJson(noteOf(folder), { backup, after: await hashOf(result.board) });
        return { ...result.counts, backup };
      }
    },

    async canUndoTidy(folder: string): Promise<boolean> {
      const last = lastTidy(folder);
      return !!last && (await hashOf(await boards.board(folder))) === last.after;
    },

    async undoTidy(folder: string): Promise<void> {
      const last = lastTidy(folder);
      if (!last) throw new Refusal("There is nothing to undo.");
      const now = await boards.board(folder);
      const isSame = (await hashOf(now)) === last.after;
      const board = isSame ? await readCopy(last.backup, now) : now;
      await boards.change(folder, (latest) => {
        if (isSame && latest === now) return { board };
        throw new Refusal("The board has changed since the tidy, so undoing it would lose those changes.");
      });
      rmSync(noteOf(folder), { force: true });
    },
  };
}

/** The board in a copy. What is the same in the board of today is taken from there: then little of it has changed. */
async function readCopy(path: string, now: TodoBoard): Promise<TodoBoard> {
  const { format: _, ...copy } = (await boardFile(path).read()) as TodoBoard & { format: number };
  const known = new Map(now.todos.map((todo) => [todo.id, todo]));
  const todos: Todo[] = [];
  await inPieces(copy.todos, (todo) => todos.push(withSame(todo, known.get(todo.id))));
  return { ...copy, todos };
}

function withSame(todo: Todo, now: Todo | undefined): Todo {
  if (!now) return todo;
  const fields = Object.keys(todo) as (keyof Todo)[];
  const same = fields.filter((field) => isDeepStrictEqual(todo[field], now[field]));
  if (same.length === fields.length && fields.length === Object.keys(now).length) return now;
  return { ...todo, ...Object.fromEntries(same.map((field) => [field, now[field]])) };
}

async function hashOf({ lists, todos, next, labels }: TodoBoard): Promise<string> {
  const hash = createHash("sha1").update(JSON.stringify({ lists, next, labels }));
  await inPieces(todos, (todo) => hash.update(JSON.stringify(todo)));
  return hash.digest("hex");
}
