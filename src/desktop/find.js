// Plain JavaScript: the start script looks for the browser with it before anything is built.
import { accessSync, constants, realpathSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, isAbsolute, join, sep } from "node:path";

const PROGRAMS = [
  "chromium",
  "google-chrome-stable",
  "google-chrome",
  "brave-browser",
  "microsoft-edge-stable",
  "microsoft-edge",
  "vivaldi-stable",
  "chromium-browser",
];

const MAC_APPS = ["Google Chrome", "Chromium", "Brave Browser", "Microsoft Edge", "Vivaldi"];

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** A browser in a snap sees no hidden folder of the person's, where the app keeps its own. @param {string} path */
export function isSnap(path) {
  try {
    return path.split(sep).includes("snap") || realpathSync(path).split(sep).includes("snap");
  } catch {
    return false;
  }
}

/**
 * The path of Chromium or a relative, or null.
 * @param {string} [wanted] a path or a program's name, the only one looked at when given
 * @param {NodeJS.ProcessEnv} [env]
 * @param {NodeJS.Platform} [platform]
 */
export function findBrowser(wanted, env = process.env, platform = process.platform) {
  const folders = (env.PATH ?? "").split(delimiter).filter(isAbsolute);
  if (wanted) {
    const places = isAbsolute(wanted) ? [wanted] : folders.map((folder) => join(folder, wanted));
    return places.find(isProgram) ?? null;
  }
  const apps = (platform === "darwin" ? MAC_APPS : []).flatMap((name) => {
    const inside = join("Applications", `${name}.app`, "Contents", "MacOS", name);
    return [join("/", inside), join(homedir(), inside)];
  });
  const programs = PROGRAMS.flatMap((name) => folders.map((folder) => join(folder, name)));
  const found = [...apps, ...programs].filter(isProgram);
  return found.find((path) => !isSnap(path)) ?? found[0] ?? null;
}
