// Plain JavaScript: the start script asks whether the app runs there before anything is installed or built.
import { homedir } from "node:os";
import { join, resolve } from "node:path";

const DEFAULT = ".quillmoor";

/**
 * The home folder's name as the package manifest gives it: a build can so keep its data apart from another install's.
 * @param {string} manifest
 */
export function homeDirName(manifest) {
  try {
    const { qmHome } = JSON.parse(manifest);
    return typeof qmHome === "string" && /^\.?[\w-]+$/.test(qmHome) ? qmHome : DEFAULT;
  } catch {
    return DEFAULT;
  }
}

/** The folder with all that the app keeps. @param {string} manifest */
export const homeFolder = (manifest) => resolve(process.env.QM_HOME || join(homedir(), homeDirName(manifest)));
