// Builds the page and the main process into a folder named after their sources: a build that exists is never stale,
// and one that a running app still loads from is never written over.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { dist, giveUp, lookOf, mustWrite, notedFor, noteLook, root } from "./prepare.mjs";
import { isAlive, isUsed } from "./running.mjs";

const KEPT = 4;

/** What the sources looked like at the last start, and the name of their build. */
const SEEN = ".sources";

/** The folder of the build that fits the sources. They are read only when the system says that one was touched. */
export function buildFolder() {
  const files = sourceFiles();
  const now = lookOf(files);
  const [known] = notedFor(SEEN, now) ?? [];
  if (known) return join(dist, known);
  const name = hashOf(files);
  noteLook(SEEN, now, [name]);
  return join(dist, name);
}

/** The build of the last start, if that noted it: mostly it still fits. */
export function lastBuild() {
  try {
    const [, name] = readFileSync(join(dist, SEEN), "utf8").split("\n");
    const folder = name && join(dist, name);
    return folder && existsSync(folder) ? folder : undefined;
  } catch {
    return undefined;
  }
}

/** That folder, made when it isn't there. */
export function ensureBuilt(folder = buildFolder()) {
  if (existsSync(folder)) return folder;
  mustWrite(dist);
  console.log("Building…");
  // In a process of its own: the app shouldn't carry the build tools in its memory.
  const { status } = spawnSync(process.execPath, [fileURLToPath(import.meta.url), folder], { stdio: "inherit" });
  if (status !== 0) giveUp("The app could not be built.");
  return folder;
}

export const sourcesHash = (folders) => hashOf(sourceFiles(folders));

/** All that a build is made of, by their paths in the project. */
function sourceFiles(folders = ["src"]) {
  const files = ["package-lock.json", "vite.config.ts", "scripts/build.mjs"];
  // Node's own way through all folders takes four times as long.
  const walk = (folder) => {
    for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
      const path = `${folder}/${entry.name}`;
      if (entry.isDirectory()) walk(path);
      else if (/\.\w+$/.test(path) && !/\.test\.tsx?$/.test(path)) files.push(path);
    }
  };
  folders.forEach(walk);
  return files.sort();
}

function hashOf(files) {
  const hash = createHash("sha256");
  for (const file of files)
    hash
      .update(file)
      .update("\0")
      .update(readFileSync(join(root, file)))
      .update("\0");
  return hash.digest("hex").slice(0, 12);
}

/** Has the folder filled beside its place, where nobody takes half a build for a whole one; old builds there go. */
export async function makeBuild(folder, fill) {
  // Also when a test builds: the next start takes the same folder.
  process.env.NODE_ENV = "production";
  const place = dirname(folder);
  const making = join(place, `.making-${process.pid}`);
  for (const name of existsSync(place) ? readdirSync(place) : []) {
    // What a build that was cut short left.
    if (name.startsWith(".making-") && !isAlive(Number(name.slice(8))))
      rmSync(join(place, name), { recursive: true, force: true });
  }
  mkdirSync(making, { recursive: true });
  try {
    await fill(making);
    if (!existsSync(folder)) renameSync(making, folder);
  } finally {
    rmSync(making, { recursive: true, force: true });
  }
  const age = (name) => statSync(join(place, name)).mtimeMs;
  const builds = readdirSync(place).filter((name) => !name.startsWith(".") && !isUsed(join(place, name)));
  for (const old of builds.sort((a, b) => age(b) - age(a)).slice(KEPT)) {
    rmSync(join(place, old), { recursive: true, force: true });
  }
}

/** The page in `source`, built as the app's; `output` says how its code is divided into files, where that differs. */
export async function buildPage(source, outDir, output = {}) {
  const { build } = await import("vite");
  await build({
    root: join(root, source),
    logLevel: "warn",
    configFile: join(root, "vite.config.ts"),
    build: { outDir, rolldownOptions: { output } },
  });
}

async function buildMain(outDir) {
  const { build } = await import("vite");
  await build({
    root,
    logLevel: "warn",
    configFile: false,
    publicDir: false,
    // As many small files these would slow the start down.
    ssr: { noExternal: [/^(zod|ajv|@?hono|@modelcontextprotocol)\b/, "content-type"] },
    build: {
      ssr: true,
      outDir,
      target: "node20",
      minify: false,
      sourcemap: true,
      // Beside the first file: what looks for its neighbours finds them from any.
      rolldownOptions: {
        input: ["src/main/index.ts", "src/main/ahead.ts"],
        output: { chunkFileNames: "[name]-[hash].js" },
      },
    },
  });
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await makeBuild(process.argv[2] ?? buildFolder(), (making) =>
    Promise.all([buildPage("src/renderer", join(making, "page")), buildMain(join(making, "main"))]),
  );
}
