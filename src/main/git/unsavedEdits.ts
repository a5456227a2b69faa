// Edits in the file editor that the person hasn't saved yet. They outlive the window, and the app.
import { createHash } from "node:crypto";
import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Handlers } from "../../bridge/table";
import type { UnsavedEdit } from "../../shared/code";
import { recordOf, text } from "../base/fields";
import { isFolder, readJson, writeJson } from "../base/files";

const PRIVATE = 0o600;
const isEdit = recordOf({ text, saved: text });

/** `folder` has one folder for each agent. */
export function unsavedEdits(folder: string, isAgent: (id: string) => boolean) {
  // The path is hashed, so its slashes and length don't matter for the file's name. A hash can't
  // be turned back, which is why the path is also stored inside.
  const fileOf = (id: string, path: string) =>
    join(folder, id, `${createHash("sha256").update(path).digest("hex").slice(0, 16)}.json`);
  const handlers: Handlers = {
    "code:unsaved": (_, id, path) => {
      const edit = isAgent(id) ? readJson(fileOf(id, path)) : undefined;
      // A missing edit, or one without both texts, is answered with null.
      return isEdit(edit) ? (edit as UnsavedEdit) : null;
    },
    "code:keep-unsaved": (_, id, path, edit) => {
      if (!isAgent(id)) return;
      // Without an edit the stored one is deleted, and `force` lets that pass where there was
      // none.
      if (edit) writeJson(fileOf(id, String(path)), { path, ...edit }, PRIVATE);
      else rmSync(fileOf(id, String(path)), { force: true });
    },
  };
  // Reads the paths from the stored files. No folder gives an empty list, and entries that aren't
  // edits are skipped.
  const files = (id: string): string[] =>
    (isFolder(join(folder, id)) ? readdirSync(join(folder, id)) : [])
      .map((name) => readJson(join(folder, id, name)))
      .flatMap((edit) => (isEdit(edit) ? String((edit as { path?: unknown }).path) : []));
  return { handlers, files, forget: (id: string) => rmSync(join(folder, id), { recursive: true, force: true }) };
}
