// Runs the tests with the real Claude Code: node scripts/real.mjs [arguments for vitest]
// Where the machine allows it they run in a network of their own that holds only loopback.
import { spawnSync } from "node:child_process";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("..", import.meta.url));
const run = (program, args, stdio = "inherit") => spawnSync(program, args, { cwd: root, stdio }).status;

// What comes from the registry is fetched first: there is no way out afterwards.
if (run(process.execPath, ["tests/real/install.mjs"], ["ignore", "ignore", "inherit"]) !== 0) process.exit(1);

const inside = 'ip link set lo up && exec "$@"';
const alone = [["-n"], ["-rn"]].find(
  (flags) => run("unshare", [...flags, "sh", "-c", inside, "sh", "true"], "ignore") === 0,
);
if (!alone)
  console.log("This machine gives no network of its own: the tests run in the usual one, with loopback addresses.");
const command = [
  process.execPath,
  "node_modules/vitest/vitest.mjs",
  "run",
  "--project",
  "real",
  ...process.argv.slice(2),
];
const [program, ...args] = alone ? ["unshare", ...alone, "sh", "-c", inside, "sh", ...command] : command;
process.exit(run(program, args) ?? 1);
