import { appendFileSync } from "node:fs";
import { homedir } from "node:os";
import type { Asker, Handlers } from "../../bridge/table";
import type { FileInfo } from "../../shared/projects";
import { Refusal } from "../../shared/refusal";
import { type AskablePage, popUpMenu, revealItem } from "../app/pageMenus";
import { runsWhenOpened } from "../base/runsWhenOpened";
import { readText, resolveEntry, resolveFile } from "./localFiles";
import type { PageServer } from "./pageServer";
import { fileImage, readImage } from "./pictures";

const MAX_MENTIONS = 60;
const MAX_PATH = 4096;
const READABLE = new Set(["code", "text", "markdown", "html"]);

interface FilesRequestsDeps {
  /** Where an agent works; undefined for an id that names none. */
  folderOf(agentId: string): string | undefined;
  pages: Pick<PageServer, "urlFor">;
  /** Opens a file in the system's program for it: empty text, or what went wrong. */
  openPath(path: string): Promise<string>;
  showInFolder(path: string): Promise<void>;
  pageOf(asker: Asker): AskablePage | undefined;
  /** A development build that logs to this file what it would have shown. */
  revealLog?: string;
}

/** The file that an agent's words mean, or a refusal. */
function fileFor(folderOf: FilesRequestsDeps["folderOf"], agentId: string, written: string): FileInfo {
  const folder = folderOf(agentId);
  const info = folder === undefined ? undefined : resolveFile(folder, String(written));
  if (!info) throw new Refusal("That file is not there any more.");
  return info;
}

/** What is to be shown in the file manager; seen from the person's home when the id names no agent. */
function revealTarget(
  folderOf: FilesRequestsDeps["folderOf"],
  agentId: string,
  written: unknown,
): FileInfo | undefined {
  if (typeof written !== "string" || written.length >= MAX_PATH) return undefined;
  return resolveEntry(folderOf(agentId) ?? homedir(), written);
}

/** Files that agents name. */
export function filesRequests(deps: FilesRequestsDeps): Handlers {
  const { folderOf, pages, openPath, showInFolder, pageOf, revealLog } = deps;
  return {
    "file:info": (_, id, paths) => {
      const written = Array.isArray(paths) ? paths : [];
      const folder = folderOf(id);
      if (folder === undefined) return written.map(() => null);
      return written.slice(0, MAX_MENTIONS).map((path) => resolveEntry(folder, String(path)) ?? null);
    },
    "file:read": (_, id, path) => {
      const info = fileFor(folderOf, id, path);
      if (!READABLE.has(info.kind)) throw new Refusal("That kind of file is not shown as text.");
      return { info, ...readText(info.path) };
    },
    "file:url": (_, id, path) => {
      const info = fileFor(folderOf, id, path);
      if (info.kind !== "html" && info.kind !== "pdf") throw new Refusal("Only pages and PDFs open as a page.");
      return { info, url: pages.urlFor(info.path) };
    },
    "file:open-external": async (_, id, path) => {
      const file = fileFor(folderOf, id, path);
      // Code is opened to be read.
      if (file.kind !== "other" || !(await runsWhenOpened(file.path))) return openPath(file.path);
      await showInFolder(file.path);
      return "Opening this file would start it, so it is shown in its folder.";
    },
    "read-image": async (_, id, path) => {
      const folder = folderOf(id);
      return folder === undefined ? "" : readImage(folder, path);
    },
    "file:image": (_, id, path) => fileImage(fileFor(folderOf, id, path)),
    "reveal:menu": (asker, id, path) => {
      const target = revealTarget(folderOf, id, path);
      if (!target) return false;
      if (revealLog) {
        appendFileSync(revealLog, `menu ${target.path}\n`);
        return true;
      }
      const page = pageOf(asker);
      if (!page) return false;
      popUpMenu(page, [revealItem(target.path, showInFolder)]).catch((error) => console.error("menu:", error));
      return true;
    },
    "reveal:show": async (_, id, path) => {
      const target = revealTarget(folderOf, id, path);
      if (!target) return false;
      if (revealLog) appendFileSync(revealLog, `show ${target.path}\n`);
      else await showInFolder(target.path);
      return true;
    },
  };
}
