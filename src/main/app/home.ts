// The two folders that the app stands on: its own, with what comes with it, and the home folder with all it keeps.
import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { AppInfo } from "../../shared/providers";
import { changelogSection } from "./changelog";
import { homeFolder } from "./homeFolder";

/** The folder with the package manifest, the changelog and the guide for agents. */
export const appFolder = findAppFolder(dirname(fileURLToPath(import.meta.url)));

/** A file of the app's own folder; empty when it isn't there. */
function ownFile(name: string, folder = appFolder): string {
  try {
    return readFileSync(join(folder, name), "utf8");
  } catch {
    return "";
  }
}

function findAppFolder(from: string): string {
  let folder = from;
  while (!ownFile("package.json", folder) && folder !== dirname(folder)) folder = dirname(folder);
  return folder;
}

/** Chooses the home folder, and tells every program the app will start where it is, whichever folder that works in. */
export function chooseHome(): string {
  const home = homeFolder(ownFile("package.json"));
  process.env.QM_APP_HOME = home;
  return home;
}

/** The person's home folder, where other programs keep their files. */
export const userHome = (): string => process.env.QM_USER_HOME || homedir();

/** The running version and what was new in it. */
export function aboutApp(): AppInfo {
  const { version } = JSON.parse(ownFile("package.json"));
  return { version, notes: changelogSection(ownFile("CHANGELOG.md"), version) };
}
