// What has to be there before anything else can run: a new enough Node and the packages. Uses nothing but Node itself.
import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { accessSync, constants, existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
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

/** It may have been fetched, or started once, by another user of the computer. */
export function mustWrite(folder) {
  const place = existsSync(folder) ? folder : root;
  try {
    accessSync(place, constants.W_OK);
  } catch {
    giveUp(
      `Quillmoor installs and builds itself in its own folder, and you may not write into ${place}. Make that folder yours, or clone Quillmoor to another place.`,
    );
  }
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
  mustWrite(join(root, "node_modules"));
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

/** A file that changes again so soon can keep the look it had. */
const SETTLED_MS = 1_000;

/** What the system tells of some files of the project: it changes with each of them. */
export function lookOf(files) {
  let newest = 0;
  let all = "";
  for (const file of files) {
    const { size, ino, ctimeMs } = statSync(`${root}/${file}`);
    newest = Math.max(newest, ctimeMs);
    all += `${file}\0${size} ${ino} ${ctimeMs}\0`;
  }
  return { look: createHash("sha256").update(all).digest("hex"), settled: newest < Date.now() - SETTLED_MS };
}

/** Keeps what was found out about files that look so, for the next start: the look and whatever belongs to it. */
export function noteLook(name, { look, settled }, found) {
  if (!settled) return;
  try {
    mkdirSync(dist, { recursive: true });
    writeFileSync(join(dist, name), [look, ...found].join("\n"));
  } catch {
    // Who may not write here finds it out each time.
  }
}

/** What was kept, if the files still look the same. */
export function notedFor(name, { look }) {
  try {
    const [known, ...found] = readFileSync(join(dist, name), "utf8").split("\n");
    return known === look ? found : undefined;
  } catch {
    return undefined;
  }
}

const NOTE = ".packages";
/**
 * Another Node or computer wants other packages. The Node of a container that shares this folder may differ in nothing but
 * the C library it was built for, and so in its size.
 */
const HERE = [
  process.version,
  process.platform,
  process.arch,
  statSync(process.execPath, { throwIfNoEntry: false })?.size,
].join(" ");
const LOCKS = ["package-lock.json", "node_modules/.package-lock.json"];
const areThere = (places) => places.every((path) => existsSync(`${root}/${path}/package.json`));

/** Whether what is installed is what the lock file names: by npm's own list, and by what really lies there. */
export function packagesFit() {
  try {
    const now = lookOf(LOCKS);
    const [here, ...known] = notedFor(NOTE, now) ?? [];
    if (here === HERE && areThere(known)) return true;
    const { packages: installed } = read("node_modules/.package-lock.json");
    const fit =
      Object.entries(read("package-lock.json").packages).every(
        ([path, wanted]) =>
          !path || installed[path]?.version === wanted.version || (wanted.optional && !isForHere(wanted)),
      ) && areThere(Object.keys(installed));
    if (fit) noteLook(NOTE, now, [HERE, ...Object.keys(installed)]);
    return fit;
  } catch {
    return false;
  }
}
