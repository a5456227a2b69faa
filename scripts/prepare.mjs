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
  if (!runsOn(read("package.json").engines)) {
    giveUp(
      `Quillmoor needs Node 20.19, 22.12 or newer; this is ${process.versions.node}. Get it from https://nodejs.org.`,
    );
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

const read = (file) => JSON.parse(readFileSync(join(root, file), "utf8"));

/** Whether this Node is among those that a package names: `^20.19.0 || >=22.12.0`. */
function runsOn({ node = ">=0" } = {}) {
  const mine = process.versions.node.split(".").map(Number);
  return node.split("||").some((range) => {
    const [, sign, ...from] = /([\^>]).*?(\d+)(?:\.(\d+))?(?:\.(\d+))?/.exec(range) ?? [];
    const first = from.map((part, i) => mine[i] - Number(part ?? 0)).find((difference) => difference !== 0) ?? 0;
    return first >= 0 && (sign === ">" || mine[0] === Number(from[0]));
  });
}

/**
 * Whether npm installs an optional package here: a program for this kind of machine. npm says nothing when it can't
 * fetch one, and what needs it breaks.
 */
function isForHere({ os, cpu, libc, engines, hasInstallScript }) {
  if (!os?.includes(process.platform) || !cpu?.includes(process.arch) || hasInstallScript || !runsOn(engines))
    return false;
  ownLibc ??= process.report.getReport().header.glibcVersionRuntime ? "glibc" : "musl";
  return !libc || libc.includes(ownLibc);
}
let ownLibc;

/** Whether what is installed is what the lock file names: by npm's own list, and by what really lies there. */
export function packagesFit() {
  try {
    const { packages: installed } = read("node_modules/.package-lock.json");
    return (
      Object.entries(read("package-lock.json").packages).every(
        ([path, wanted]) =>
          !path || installed[path]?.version === wanted.version || (wanted.optional && !isForHere(wanted)),
      ) && Object.keys(installed).every((path) => existsSync(join(root, path, "package.json")))
    );
  } catch {
    return false;
  }
}
