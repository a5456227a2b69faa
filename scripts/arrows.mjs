// Fails on an import against the arrows of docs/architecture.md, on a cycle, on a file that nobody imports, and where a
// view takes the keyboard by itself.
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { dirname, join, relative, sep } from "node:path";
import { root } from "./prepare.mjs";

/** What each folder of src may import besides itself. */
const ARROWS = {
  shared: [],
  bridge: ["shared"],
  desktop: ["shared"],
  main: ["desktop", "bridge", "shared"],
  renderer: ["bridge", "shared"],
};
/** Where the folders stand that aren't named here. */
const OTHERS = "others";
/** The floors inside a folder, the lowest first: each imports only from floors below, never sideways. */
const FLOORS = {
  main: [["base"], ["app"], ["git", "providers"], ["agents"], ["office"], [OTHERS]],
  renderer: [["ui"], ["state"], ["text", "pixel", "guard"], ["prompts"], ["chat"], ["profile"], [OTHERS], ["shell"]],
};
/** Where the app and its page begin. */
const ENTRIES = ["main/index.ts", "renderer/main.tsx"];
/** For tests alone, or for the compiler. */
const BESIDE = /\.test\.tsx?$|(?:^|\/)fixtures?(?:\.ts$|\/)|\.d\.ts$/;
const WITHOUT_NODE = ["shared", "bridge", "renderer"];
const IMPORT =
  /^\s*(?:import|export)\b[^"';]*?\bfrom\s*["']([^"']+)["']|^\s*@?import\s*["']([^"']+)["']|\bimport\(\s*["']([^"']+)["']\s*\)/gm;
/** So does a dialog, and who selects a field's text; a field that has it already is the target of an event. */
const TAKES_KEYBOARD = /\.focus(?:\?\.)?\(|\bautoFocus\b|\.showModal\(|(?<!target)\.select\(\)/i;
/** Who gives it, the dialog itself, and arrow keys inside lists and bars. */
const GIVES_KEYBOARD = /^renderer.ui.(?:keyboard|Modal|arrowKeys|Toolbar)\.tsx?$/;

const src = join(root, "src");
const troubles = [];
const imports = new Map();

/** Whether no floor forbids it. What lies in no folder of its own is where all of them meet. */
function floorsAllow(home, from, to) {
  const floors = FLOORS[home];
  const [folder] = from;
  if (!floors || from.length < 2 || to.length < 2 || folder === to[0]) return true;
  const isNamed = (name) => floors.flat().includes(name);
  const floorOf = (name) => floors.findIndex((floor) => floor.includes(isNamed(name) ? name : OTHERS));
  return floorOf(to[0]) < floorOf(folder);
}

function resolve(from, target) {
  const path = join(dirname(from), target.replace(/\?.*$/, ""));
  return [path, `${path}.ts`, `${path}.tsx`, join(path, "index.ts"), join(path, "index.tsx")].find(
    (file) => existsSync(file) && statSync(file).isFile(),
  );
}

for (const name of readdirSync(src, { recursive: true })) {
  if (!/\.(?:tsx?|css)$/.test(name)) continue;
  const file = join(src, name);
  const home = name.split(sep)[0];
  const isTest = /\.test\.tsx?$/.test(name);
  const targets = [];
  const text = readFileSync(file, "utf8");
  const takes = home === "renderer" && !GIVES_KEYBOARD.test(name) && TAKES_KEYBOARD.exec(text);
  if (takes) {
    const line = text.slice(0, takes.index).split("\n").length;
    troubles.push(`src/${name}:${line} takes the keyboard by itself: ui/keyboard.ts has the ways to give it.`);
  }
  for (const match of text.matchAll(IMPORT)) {
    const target = match[1] ?? match[2] ?? match[3];
    if (!target.startsWith(".")) {
      if (target.startsWith("node:") && WITHOUT_NODE.includes(home) && !isTest) {
        troubles.push(`src/${name} runs in a page and can't import ${target}.`);
      }
      continue;
    }
    const found = resolve(file, target);
    if (!found) continue; // The compiler tells of it.
    const [there, ...place] = relative(src, found).split(sep);
    if (there !== home && !ARROWS[home]?.includes(there)) {
      troubles.push(`src/${name} imports ${relative(root, found)}: no arrow goes from ${home} to ${there}.`);
    } else if (there === home && !isTest && !floorsAllow(home, name.split(sep).slice(1), place)) {
      troubles.push(`src/${name} imports ${relative(root, found)}, which stands on no floor below it.`);
    }
    targets.push(found);
  }
  imports.set(file, targets);
}

const done = new Set();
function follow(file, path) {
  const at = path.indexOf(file);
  if (at >= 0) {
    const cycle = [...path.slice(at), file].map((each) => relative(src, each));
    troubles.push(`These import each other in a circle: ${cycle.join(" → ")}`);
    return;
  }
  if (done.has(file)) return;
  path.push(file);
  for (const target of imports.get(file) ?? []) follow(target, path);
  path.pop();
  done.add(file);
}
for (const file of imports.keys()) follow(file, []);

const nameOf = (file) => relative(src, file).replaceAll(sep, "/");
const app = [...imports.keys()].filter((file) => !BESIDE.test(nameOf(file)));
const used = new Set(app.flatMap((file) => imports.get(file)));
for (const file of app) {
  if (!used.has(file) && !ENTRIES.includes(nameOf(file))) troubles.push(`Nothing imports src/${nameOf(file)}.`);
}

for (const trouble of troubles) console.error(trouble);
process.exitCode = troubles.length ? 1 : 0;
