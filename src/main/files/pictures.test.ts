/*
 * Asks the file requests for pictures as the page would, with one known agent "a" whose folder is
 * temporary. The two channels fail differently: `read-image` answers with empty text, while
 * `file:image` rejects with a message that can be shown. They also differ in their size limits and
 * in whether they take SVG.
 */
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Handlers } from "../../bridge/table";
import { filesRequests } from "./requests";

let cwd: string;
beforeEach(() => {
  cwd = mkdtempSync(join(tmpdir(), "pictures-"));
});
afterEach(() => rmSync(cwd, { recursive: true, force: true }));

test("pictures that an agent names", async () => {
  writeFileSync(join(cwd, "a.JPG"), "x");
  writeFileSync(join(cwd, "a.svg"), "x");
  for (const [name, size] of [
    ["nine.png", 9],
    ["thirteen.png", 13],
  ] as const) {
    writeFileSync(join(cwd, name), "");
    // Stretches the empty file without writing its content. 9 MiB is over the 8 of `read-image`,
    // and 13 is over the 12 of `file:image`.
    truncateSync(join(cwd, name), size * 1024 * 1024);
  }
  const handlers = filesRequests({
    folderOf: (id: string) => (id === "a" ? cwd : undefined),
  } as Parameters<typeof filesRequests>[0]);
  // Being async, it turns a handler's direct throw into a rejection, which the last two checks
  // rely on.
  const ask = async <C extends keyof Handlers>(channel: C, id: string, path: string) =>
    (handlers[channel] as (asker: object, id: string, path: string) => unknown)({}, id, path);

  // The ending is put in lower case and "jpg" becomes "jpeg"; "eA==" is the single letter x.
  expect(await ask("read-image", "a", "a.JPG")).toBe("data:image/jpeg;base64,eA==");
  for (const path of ["a.svg", "nine.png", "none.png"]) expect(await ask("read-image", "a", path)).toBe("");
  expect(await ask("read-image", "nobody", "a.JPG")).toBe("");
  expect(await ask("file:image", "a", "a.svg")).toMatchObject({ name: "a.svg", src: "data:image/svg+xml;base64,eA==" });
  await expect(ask("file:image", "a", "thirteen.png")).rejects.toThrow("That picture is too large to show here.");
  await expect(ask("file:image", "a", "none.png")).rejects.toThrow("That file is not there any more.");
});
