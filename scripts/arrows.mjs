// Fails on an import against the arrows of docs/architecture.md and on a cycle.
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
const WITHOUT_NODE = ["shared", "bridge", "renderer"];
const IMPORT =
  /^\s*(?:import|export)\b[^"';]*?\bfrom\s*["']([^"']+)["']|^\s*import\s*["']([^"']+)["']|\bimport\(\s*["']([^"']+)["']\s*\)/gm;

const src = join(root, "src");
const troubles = [];
const imports = new Map();

function resolve(from, target) {
  const path = join(dirname(from), target.replace(/\?.*$/, ""));
  return [path, `${path}.ts`, `${path}.tsx`, join(path, "index.ts"), join(path, "index.tsx")].find(
    (file) => existsSync(file) && statSync(file).isFile(),
  );
}

for (const name of readdirSync(src, { recursive: true })) {
  if (!/\.tsx?$/.test(name)) continue;
  const file = join(src, name);
  const home = name.split(sep)[0];
  const isTest = /\.test\.tsx?$/.test(name);
  const targets = [];
  for (const match of readFileSync(file, "utf8").matchAll(IMPORT)) {
    const target = match[1] ?? match[2] ?? match[3];
    if (!target.startsWith(".")) {
      if (target.startsWith("node:") && WITHOUT_NODE.includes(home) && !isTest) {
        troubles.push(`src/${name} runs in a page and can't import ${target}.`);
      }
      continue;
    }
    const found = resolve(file, target);
    if (!found) continue; // The compiler tells of it.
    const there = relative(src, found).split(sep)[0];
    if (there !== home && !ARROWS[home]?.includes(there)) {
      troubles.push(`src/${name} imports ${relative(root, found)}: no arrow goes from ${home} to ${there}.`);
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

for (const trouble of troubles) console.error(trouble);
process.exitCode = troubles.length ? 1 : 0;
