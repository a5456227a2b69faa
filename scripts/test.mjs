// `npm test`: types, lint, arrows, unit tests, then the app as a whole in the system's browser. `--real` adds the tests
// with the real agent program. Everything runs, whatever failed before; the last line sums up the tests.
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, relative } from "node:path";
import { prepareBrowser } from "./browser.mjs";
import { preparePackages, root } from "./prepare.mjs";
import { alone } from "./real.mjs";

await preparePackages();
prepareBrowser();

const bin = (name) => join(root, "node_modules/.bin", process.platform === "win32" ? `${name}.cmd` : name);
const results = mkdtempSync(join(tmpdir(), "quillmoor-tests-"));
let passed = 0;
let failed = 0;
const triedAgain = [];

function run(program, args, stdio) {
  return new Promise((resolve) => {
    const child = spawn(program, args, { cwd: root, stdio, shell: process.platform === "win32" });
    let output = "";
    child.stdout?.on("data", (data) => (output += data));
    child.stderr?.on("data", (data) => (output += data));
    child.on("error", (error) => resolve({ ok: false, output: error.message }));
    child.on("close", (code) => resolve({ ok: code === 0, output }));
  });
}

/** A check has no tests to count, but where one fails the sum must not read as a good one. */
async function check(name, program, ...args) {
  const { ok, output } = await run(program, args, ["ignore", "pipe", "pipe"]);
  console.log(ok ? `${name}: fine` : `${output.trimEnd()}\n${name}: failed`);
  if (!ok) failed += 1;
}

const direct = (program, args) => [program, args];

/** Runs a project's tests, or some of its files; gives each file's passed and failed tests. */
async function runTests(project, wrap = direct, files = [], more = []) {
  const report = join(results, `${project}.json`);
  rmSync(report, { force: true });
  const args = ["run", ...files, ...more, "--project", project, "--reporter=default", "--reporter=json"];
  const { ok } = await run(...wrap(bin("vitest"), [...args, `--outputFile.json=${report}`]), [
    "ignore",
    "inherit",
    "inherit",
  ]);
  let counts = [];
  try {
    counts = JSON.parse(readFileSync(report, "utf8")).testResults.map(({ name, status, assertionResults }) => {
      const count = (word) => assertionResults.filter((test) => test.status === word).length;
      // A file that couldn't be loaded fails without a test.
      return { name, passed: count("passed"), failed: count("failed") || (status === "failed" ? 1 : 0) };
    });
  } catch {
    // The runner ended before it wrote its results.
  }
  if (!ok && !counts.some((file) => file.failed)) counts.push({ passed: 0, failed: 1 });
  return counts;
}

/**
 * Tests that drive a browser and another program can lose a race on a busy machine: the few files that failed run once
 * more by themselves. What fails twice has failed.
 */
async function runOnceMore(project, wrap) {
  const counts = await runTests(project, wrap);
  const again = counts.filter((file) => file.failed && file.name).map((file) => file.name);
  if (!again.length || again.length > 4) return counts;
  triedAgain.push(...again.map((file) => relative(root, file)));
  console.log("Once more, by themselves:");
  return [...counts.filter((file) => !again.includes(file.name)), ...(await runTests(project, wrap, again))];
}

function add(counts) {
  for (const file of counts) {
    passed += file.passed;
    failed += file.failed;
  }
}

await Promise.all([
  check("Types", bin("tsc"), "--noEmit"),
  check("Lint", bin("biome"), "ci", "--error-on-warnings"),
  check("Arrows", process.execPath, "scripts/arrows.mjs"),
]);
// Most of the time of a file that starts no programs is the start of its own process. Others start them faster from a
// small one.
const pure = ["src/renderer", "src/shared"];
add(await runTests("unit", direct, pure, ["--no-isolate"]));
add(
  await runTests(
    "unit",
    direct,
    [],
    pure.map((folder) => `--exclude=${folder}/**`),
  ),
);
add(await runOnceMore("app"));
if (process.argv.includes("--real")) add(await runOnceMore("real", alone));

rmSync(results, { recursive: true, force: true });
if (triedAgain.length) console.log(`Tried twice: ${triedAgain.join(", ")}`);
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed || !passed ? 1 : 0;
