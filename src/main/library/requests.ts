/*
 * Answers the window's requests about library items, their use and the playbooks. Arguments come
 * in as unknown values and are narrowed here before the stores get them; a saved item goes through
 * `cleanItem`, which picks its words and cuts them to length. It keeps no state: each answer is
 * read from the library, the log or the playbooks at the time of the request.
 */
import { appendFile } from "node:fs/promises";
import type { Handlers, Push } from "../../bridge/table";
import { isRecord, wordOf } from "../../shared/clean";
import type { ItemToSave, ItemWords } from "../../shared/library/items";
import { Refusal } from "../../shared/refusal";
import { runsWhenOpened } from "../base/runsWhenOpened";
import { compileFor } from "./compile";
import { itemFile } from "./itemFile";
import type { Playbooks } from "./playbooks";
import type { Library } from "./store";
import type { UseLog } from "./useLog";

/**
 * Lengths as JavaScript counts them in a string; `cut` allows more where the text was already
 * longer.
 */
const LONGEST = { name: 100, description: 500, body: 200_000 };

interface LibraryRequestsDeps {
  library: Library;
  playbooks: Playbooks;
  log: UseLog;
  push: Push;
  /** Agents of that program can use the library's tools. */
  canFetch(provider: string): boolean;
  /** Opens a file in the system's program for it: empty text, or what went wrong. */
  openPath(path: string): Promise<string>;
  showInFolder(path: string): Promise<void>;
  /** A development build that logs to this file what it would have opened. */
  revealLog?: string;
}

/** The person's items and playbooks. */
export function libraryRequests({ library, playbooks, log, push, ...app }: LibraryRequestsDeps): Handlers {
  return {
    "library:save": (_, item) => library.save(cleanItem(item)),
    "library:files": (_, id) => library.files(id),
    "library:set-claude": (_, id, on) => library.setClaude(String(id), on === true),
    "library:file": async (_, id, file, action) => {
      const item = await library.get(String(id));
      // Without a file name the item's own folder is shown, and that is offered for skills alone.
      if (!item || (!file && item.kind !== "skill")) throw new Refusal(`${id} is not a skill in the library.`);
      const path = file ? await itemFile(item, String(file)) : item.dir;
      // Only a named file is ever opened, and not one that would run by it; the rest is shown in
      // its folder instead.
      const opens = action === "open" && !!file && !(await runsWhenOpened(path));
      if (app.revealLog) return appendFile(app.revealLog, `${opens ? "open" : "show"} ${path}\n`);
      // `openPath` reports trouble as text, not by throwing, while `showInFolder` gives nothing
      // back.
      const failure = opens ? await app.openPath(path) : await app.showInFolder(path);
      if (failure) throw new Refusal(failure);
    },
    "library:uses": async (_, agentId, held) => {
      const uses = (await log.read()).of(String(agentId));
      // `held` is how many uses the window has already: with 3 of 5 it gets the last two, from 3.
      // A count that can't be right, such as 9 of 5, starts again from 0.
      const from = typeof held === "number" && held > 0 && held <= uses.length ? held : 0;
      return { from, uses: uses.slice(from) };
    },
    "library:stats": async () => (await log.read()).tally.stats(),
    "library:usage30": async () => (await log.read()).tally.usage(Date.now()),
    "playbook:get": (_, folder) => ({
      global: [...playbooks.read()],
      workspace: wordOf(folder) ? [...playbooks.read(wordOf(folder))] : [],
    }),
    "playbook:set": (_, folder, rules, opened) => {
      const project = wordOf(folder);
      const kept = playbooks.save(
        project,
        Array.isArray(rules) ? rules : [],
        Array.isArray(opened) ? opened : undefined,
      );
      // What is pushed is what `save` gave back, which may be other people's rules and not those
      // sent. Null stands for the playbook for all projects.
      push("playbook", project ?? null, kept);
      return kept;
    },
    "library:preview": async (_, folder, provider) => {
      const rules = playbooks.rulesFor(wordOf(folder));
      // `skills` is taken out so that it doesn't go to the window with the preview.
      const { skills, ...preview } = await compileFor(library, rules, { canFetch: app.canFetch(provider) });
      return { ...preview, rules };
    },
  };
}

function cleanItem(given: unknown): ItemToSave {
  const { id, kind, opened, ...words } = isRecord(given) ? given : {};
  // These earlier words are passed on uncut: they also set how long the new ones may be.
  const before = isRecord(opened) ? wordsOf(opened) : undefined;
  return {
    ...cut(wordsOf(words), before),
    kind: kind as ItemToSave["kind"],
    ...(typeof id === "string" && { id }),
    ...(before && { opened: before }),
  };
}

const wordsOf = ({ name, description, body }: Record<string, unknown>): ItemWords => ({
  name: wordOf(name) ?? "",
  description: wordOf(description) ?? "",
  body: wordOf(body) ?? "",
});

/** What was longer before somebody opened it here keeps its end. */
function cut(words: ItemWords, before?: ItemWords): ItemWords {
  // A name that had 140 characters when opened may keep 140; one that had 90 may grow to 100.
  const most = (key: keyof ItemWords) => Math.max(LONGEST[key], before?.[key].length ?? 0);
  return {
    name: words.name.slice(0, most("name")),
    description: words.description.slice(0, most("description")),
    body: words.body.slice(0, most("body")),
  };
}
