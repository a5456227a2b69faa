// `npm test`: types, lint, arrows, unit tests, then the app as a whole in the system's browser. `--real` adds the tests
// with the real agent program. Everything runs, whatever failed before; the last line sums up the tests.
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, relative } from "node:path";
import { prepareBrowser, prepareTestBrowser } from "./browser.mjs";
import { preparePackages, root } from "./prepare.mjs";
import { alone } from "./real.mjs";

await preparePackages();
prepareBrowser();
prepareTestBrowser();

const bin = (name) => join(root, "node_modules/.bin", process.platform === "win32" ? `${name}.cmd` : name);
const results = mkdtempSync(join(tmpdir(), "quillmoor-tests-"));
let passed = 0;
let failed = 0;
let runs = 0;
const triedAgain = [];

/** Whether a program went well. What it prints goes on the screen, or to `print`. */
function run(program, args, print) {
  return new Promise((resolve) => {
    const output = print ? "pipe" : "inherit";
    const stdio = ["ignore", output, output];
    const child = spawn(program, args, { cwd: root, stdio, shell: process.platform === "win32" });
    child.stdout?.on("data", print);
    child.stderr?.on("data", print);
    child.on("error", (error) => {
      console.error(error.message);
      resolve(false);
    });
    child.on("close", (code) => resolve(code === 0));
  });
}

/** Gives a check's outcome. It has no tests to count, but where one fails the sum must not read as a good one. */
async function check(name, program, ...args) {
  let output = "";
  const ok = await run(program, args, (data) => (output += data));
  if (!ok) failed += 1;
  return ok ? `${name}: fine` : `${output.trimEnd()}\n${name}: failed`;
}

/** Runs a project's tests, or some of its files; gives each file's passed and failed tests. */
async function runTests(project, { files = [], wrap = (...command) => command } = {}) {
  runs += 1;
  const report = join(results, `${runs}.json`);
  const args = ["run", ...files, "--project", project, "--reporter=default", "--reporter=json"];
  const ok = await run(...wrap(bin("vitest"), [...args, `--outputFile.json=${report}`]));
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
async function addOnceMore(project, wrap) {
  const counts = await runTests(project, { wrap });
  const again = counts.filter((file) => file.failed && file.name).map((file) => file.name);
  if (!again.length || again.length > 4) return add(counts);
  triedAgain.push(...again.map((file) => relative(root, file)));
  console.log("Once more, by themselves:");
  add(counts.filter((file) => !again.includes(file.name)));
  add(await runTests(project, { files: again, wrap }));
}

function add(counts) {
  for (const file of counts) {
    passed += file.passed;
    failed += file.failed;
  }
}

// The unit tests take what the checks leave of the computer. Those are told afterwards, so that nothing runs together.
const checks = Promise.all([
  check("Types", bin("tsc"), "--noEmit"),
  check("Lint", bin("biome"), "ci", "--error-on-warnings"),
  check("Arrows", process.execPath, "scripts/arrows.mjs"),
]);
// What the app's tests begin with. They say so themselves where it fails.
const built = run(process.execPath, ["tests/support/built.mjs"], () => {});
add(await runTests("unit"));
for (const outcome of await checks) console.log(outcome);
await built;
await addOnceMore("app");
if (process.argv.includes("--real")) await addOnceMore("real", alone);

rmSync(results, { recursive: true, force: true });
if (triedAgain.length) console.log(`Tried twice: ${triedAgain.join(", ")}`);
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed || !passed ? 1 : 0;
