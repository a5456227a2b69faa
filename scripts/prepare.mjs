// What has to be there before anything else can run: a new enough Node and the packages. Uses nothing but Node itself.
import { spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Ends the program with one sentence for the person in front of it. */
export function giveUp(sentence) {
  console.error(sentence);
  process.exit(1);
}

export function preparePackages() {
  const [major, minor] = process.versions.node.split(".").map(Number);
  if (major < 20 || (major === 20 && minor < 11)) {
    giveUp(`Quillmoor needs Node 20.11 or newer; this is ${process.versions.node}. Get it from https://nodejs.org.`);
  }
  if (packagesFit()) return;
  console.log("Installing the packages (only now and after an update)…");
  // Development packages too, whatever NODE_ENV says: they build the app.
  const npm = process.env.npm_execpath?.endsWith(".js") ? [process.execPath, process.env.npm_execpath] : ["npm"];
  const args = ["ci", "--include=dev", "--no-audit", "--no-fund", "--loglevel=error"];
  const { status } = spawnSync(npm[0], [...npm.slice(1), ...args], {
    cwd: root,
    stdio: ["ignore", "ignore", "inherit"],
    shell: process.platform === "win32" && npm.length === 1,
  });
  if (status !== 0) giveUp("The packages could not be installed. Check the network connection, then start again.");
}

/** Whether what is installed is what the lock file names; npm keeps its own list of what it installed. */
function packagesFit() {
  try {
    const packages = (file) => JSON.parse(readFileSync(join(root, file), "utf8")).packages;
    const installed = packages("node_modules/.package-lock.json");
    return Object.entries(packages("package-lock.json")).every(
      ([path, { version, optional }]) => !path || optional || installed[path]?.version === version,
    );
  } catch {
    return false;
  }
}
