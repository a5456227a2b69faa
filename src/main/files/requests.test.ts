import { chmodSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import type { Asker } from "../../bridge/table";
import { filesRequests } from "./requests";

/**
 * Answers carry real paths, so the expected ones are built on a real folder.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), "files-")));
afterAll(() => rmSync(folder, { recursive: true }));

test.each([
  ["report.docx", 0o644, "opened"],
  ["build.sh", 0o755, "opened"],
  ["report.pdf.command", 0o644, "shown"],
  ["report.desktop", 0o644, "shown"],
  ["report", 0o755, "shown"],
])("a file of an agent's that would start is only shown in its folder: %s", async (name, mode, how) => {
  writeFileSync(join(folder, name), "");
  // Set separately, as the mode given when a file is created is narrowed by the umask.
  chmodSync(join(folder, name), mode);
  const done: string[] = [];
  const requests = filesRequests({
    folderOf: () => folder,
    pages: { urlFor: String },
    // `push` returns the new length, which is never 0 here, so `&& ""` yields the empty text that
    // means success.
    openPath: async (path) => `${done.push(`opened ${path}`) && ""}`,
    showInFolder: async (path) => void done.push(`shown ${path}`),
    pageOf: () => undefined,
  });
  const said = await requests["file:open-external"]!({} as Asker, "ann", name);
  expect(done).toEqual([`${how} ${join(folder, name)}`]);
  expect(said).toBe(how === "opened" ? "" : "Opening this file would start it, so it is shown in its folder.");
});
