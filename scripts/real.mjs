// The tests with the real Claude Code run, where the machine allows it, in a network of their own that holds only
// loopback. To run them alone: node scripts/real.mjs [arguments for vitest]
import { spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { root } from "./prepare.mjs";

const inside = ["sh", "-c", 'ip link set lo up && exec "$@"', "sh"];

/** Fetches what comes from the registry, and gives the command that runs the given one with no way out. */
export function alone(program, args) {
  const install = spawnSync(process.execPath, ["tests/real/install.mjs"], {
    cwd: root,
    stdio: ["ignore", "ignore", "inherit"],
  });
  if (install.status !== 0) console.log("Claude Code could not be installed for the tests.");
  // The browser tool that agents call: npm finds it in its cache then.
  const [, tool] = /BROWSER_COMMAND = "(.+)"/.exec(readFileSync(join(root, "src/shared/preview.ts"), "utf8"));
  const fetched = spawnSync(`${tool} --version`, { cwd: tmpdir(), shell: true, stdio: "ignore", timeout: 120_000 });
  if (fetched.status !== 0) console.log("The browser tool could not be fetched for the tests.");
  const flags = ["-n", "-rn"].find((flag) => spawnSync("unshare", [flag, ...inside, "true"]).status === 0);
  if (flags) return ["unshare", [flags, ...inside, program, ...args]];
  console.log(
    "This machine gives no network of its own: the tests run in the usual one, with loopback addresses only.",
  );
  return [program, args];
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const vitest = ["node_modules/vitest/vitest.mjs", "run", "--project", "real", ...process.argv.slice(2)];
  const [program, args] = alone(process.execPath, vitest);
  process.exit(spawnSync(program, args, { cwd: root, stdio: "inherit" }).status ?? 1);
}
