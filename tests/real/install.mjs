// Installs the real Claude Code into the person's cache, once for each machine, and prints where the program is.
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, renameSync, rmSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

const VERSION = "2.1.358";
const cache = join(process.env.XDG_CACHE_HOME || join(homedir(), ".cache"), "quillmoor-tests");
const folder = join(cache, `claude-code-${VERSION}`);
const program = join(folder, "node_modules", ".bin", "claude");

if (!existsSync(program)) {
  mkdirSync(cache, { recursive: true });
  // Beside its place and then renamed: a stopped install, or a second one at the same time, leaves nothing half done.
  const fresh = mkdtempSync(join(cache, "installing-"));
  try {
    const args = ["install", "--prefix", fresh, "--no-audit", "--no-fund", `@anthropic-ai/claude-code@${VERSION}`];
    execFileSync("npm", args, { cwd: fresh, stdio: "pipe" });
    if (!existsSync(program)) renameSync(fresh, folder);
  } finally {
    rmSync(fresh, { recursive: true, force: true });
  }
}
process.stdout.write(program);
