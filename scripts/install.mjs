// Installs the packages for the process that started this one, and ends with it, however that ends: its end closes the
// input of this one. Only one installs at a time; who comes later waits here.
import { spawn } from "node:child_process";
import { rmSync } from "node:fs";
import { join } from "node:path";
import { lockFolder } from "../src/desktop/lock.js";
import { dist, packagesFit, root } from "./prepare.mjs";

let npm;
process.stdin.resume().on("close", () => {
  if (!npm) process.exit(1);
  // With all that it started. Asked kindly, it would first put back what was there before.
  if (process.platform === "win32") npm.kill();
  else process.kill(-npm.pid, "SIGKILL");
});

// Where a folder takes no lock, it goes without.
const lock = await lockFolder(join(dist, ".installing")).catch(() => null);
lock?.leave();
if (packagesFit()) process.exit(0);
// npm's list of what is installed must not outlive a half removed package.
rmSync(join(root, "node_modules/.package-lock.json"), { force: true });
const npmCli = process.env.npm_execpath?.endsWith(".js") ? [process.execPath, process.env.npm_execpath] : ["npm"];
// Development packages too, whatever NODE_ENV says: they build the app.
const args = [
  ...npmCli.slice(1),
  "ci",
  "--include=dev",
  "--include=optional",
  // What npm has fetched before is held to the lock file's checksums, whatever its age.
  "--prefer-offline",
  "--no-audit",
  "--no-fund",
  "--loglevel=error",
];
npm = spawn(npmCli[0], args, {
  cwd: root,
  stdio: ["ignore", "ignore", "inherit"],
  detached: process.platform !== "win32",
  shell: process.platform === "win32" && npmCli.length === 1,
});
npm.on("error", () => process.exit(1));
npm.on("exit", (code) => process.exit(code === 0 && packagesFit() ? 0 : 1));
