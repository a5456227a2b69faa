// What has to be there before anything else can run: a new enough Node and the packages. Uses nothing but Node itself.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { runsFrom } from "./running.mjs";

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
/** The builds, each in a folder of its own. */
export const dist = join(root, "dist");

/** Ends the program with one sentence for the person in front of it. */
export function giveUp(sentence) {
  console.error(sentence);
  process.exit(1);
}

export async function preparePackages() {
  const [major, minor] = process.versions.node.split(".").map(Number);
  if (major < 20 || (major === 20 && minor < 11)) {
    giveUp(`Quillmoor needs Node 20.11 or newer; this is ${process.versions.node}. Get it from https://nodejs.org.`);
  }
  if (packagesFit()) return;
  if (await runsFrom(dist)) {
    giveUp("Quillmoor runs from this folder, and its packages have to be replaced. End it first, then try again.");
  }
  console.log("Installing the packages (only now and after an update)…");
  // Out of reach of the terminal's Ctrl+C: it ends when this process does, and leaves nothing running.
  const installer = spawn(process.execPath, [join(root, "scripts/install.mjs")], {
    stdio: ["pipe", "ignore", "inherit"],
    detached: true,
  });
  const [code] = await once(installer, "exit");
  if (code !== 0) giveUp("The packages could not be installed. Check the network connection, then start again.");
}

/** Whether what is installed is what the lock file names: by npm's own list, and by what really lies there. */
export function packagesFit() {
  try {
    const packages = (file) => JSON.parse(readFileSync(join(root, file), "utf8")).packages;
    const installed = packages("node_modules/.package-lock.json");
    return (
      Object.entries(packages("package-lock.json")).every(
        ([path, { version, optional }]) => !path || optional || installed[path]?.version === version,
      ) && Object.keys(installed).every((path) => existsSync(join(root, path, "package.json")))
    );
  } catch {
    return false;
  }
}
