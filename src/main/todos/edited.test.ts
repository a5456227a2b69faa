/*
 * Runs editedFiles on a real temporary folder and a symbolic link to it, with one made-up chat
 * item for each case of tool, time and path.
 */
import { mkdtempSync, realpathSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import type { ChatItem } from "../../shared/chat";
import { editedFiles } from "./edited";

it("names what the edit tools wrote below the agent's folder, also through a link to it", () => {
  // The temporary folder may itself lie behind a link, so its real path is taken first and link
  // stays the only detour.
  const real = realpathSync(mkdtempSync(join(tmpdir(), "edited-")));
  const link = `${real}-link`;
  symlinkSync(real, link);
  const tool = (at: number, name: string, input: Record<string, unknown>): ChatItem => ({
    id: `${at}`,
    at,
    kind: "tool",
    toolUseId: "",
    name,
    input,
  });
  const items = [
    tool(1, "Write", { file_path: join(link, "too early") }),
    tool(5, "Edit", { file_path: join(link, "b") }),
    tool(6, "Write", { file_path: join(real, "a ü") }),
    tool(7, "NotebookEdit", { notebook_path: "own/..notes" }),
    tool(7, "MultiEdit", { file_path: join(link, "b") }),
    tool(8, "Read", { file_path: join(link, "read only") }),
    tool(8, "Write", { file_path: "/etc/hosts" }),
    tool(8, "Write", { file_path: "../up" }),
    tool(8, "Write", { file_path: link }),
    tool(8, "Write", {}),
  ];
  // The item at 1 is before 5, and the second "b" adds nothing to the Set. "own/..notes" stays,
  // while "../up" leaves the folder.
  expect(editedFiles(items, link, 5)).toEqual(["b", "a ü", "own/..notes"]);
  rmSync(link);
  rmSync(real, { recursive: true });
});
