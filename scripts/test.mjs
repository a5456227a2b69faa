// `npm test`: types, lint, arrows, unit tests, then the app as a whole in the system's browser. `--real` adds the tests
// with the real agent program. Everything runs, whatever failed before; the last line sums up the tests.
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { prepareBrowser } from "./browser.mjs";
import { ensureBuilt } from "./build.mjs";
import { preparePackages, root } from "./prepare.mjs";
import { alone } from "./real.mjs";

preparePackages();
prepareBrowser();

const bin = (name) => join(root, "node_modules/.bin", process.platform === "win32" ? `${name}.cmd` : name);
const results = mkdtempSync(join(tmpdir(), "quillmoor-tests-"));
let passed = 0;
let failed = 0;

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

async function tests(project, wrap = (program, args) => [program, args]) {
  const file = join(results, `${project}.json`);
  const args = ["run", "--project", project, "--reporter=default", "--reporter=json", `--outputFile.json=${file}`];
  const { ok } = await run(...wrap(bin("vitest"), args), ["ignore", "inherit", "inherit"]);
  let failures = 0;
  try {
    const { numPassedTests, testResults } = JSON.parse(readFileSync(file, "utf8"));
    passed += numPassedTests;
    for (const { status, assertionResults } of testResults) {
      const inFile = assertionResults.filter((test) => test.status === "failed").length;
      // A file that couldn't be loaded fails without a test.
      failures += inFile || (status === "failed" ? 1 : 0);
    }
  } catch {
    // The runner ended before it wrote its results.
  }
  failed += ok ? failures : Math.max(failures, 1);
}

await Promise.all([
  check("Types", bin("tsc"), "--noEmit"),
  check("Lint", bin("biome"), "ci", "--error-on-warnings"),
  check("Arrows", process.execPath, "scripts/arrows.mjs"),
]);
await tests("unit");
ensureBuilt();
await tests("app");
if (process.argv.includes("--real")) await tests("real", alone);

rmSync(results, { recursive: true, force: true });
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed || !passed ? 1 : 0;
