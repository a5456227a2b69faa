import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

const DEFAULT = ".quillmoor";

/** The folder that holds the app's package manifest, its changelog and the guide for agents. */
export const appFolder = findAppFolder(dirname(fileURLToPath(import.meta.url)));

function findAppFolder(from: string): string {
  for (let folder = from; ; folder = dirname(folder)) {
    try {
      if (JSON.parse(readFileSync(join(folder, "package.json"), "utf8")).name === "quillmoor") return folder;
    } catch {
      // Not here.
    }
    if (folder === dirname(folder)) return from;
  }
}

/** The home folder's name as the package manifest gives it: a build can so keep its data apart from another install's. */
export function homeDirName(manifest: string): string {
  try {
    const { qmHome } = JSON.parse(manifest);
    return typeof qmHome === "string" && /^\.?[\w-]+$/.test(qmHome) ? qmHome : DEFAULT;
  } catch {
    return DEFAULT;
  }
}

/** Chooses the home folder, and tells every program the app will start where it is. */
export function chooseHome(): string {
  const home = process.env.QM_HOME || join(homedir(), homeDirName(manifestText()));
  process.env.QM_APP_HOME = home;
  return home;
}

function manifestText(): string {
  try {
    return readFileSync(join(appFolder, "package.json"), "utf8");
  } catch {
    return "";
  }
}
