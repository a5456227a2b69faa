// Finds the browser that draws the app's window; on Debian and Ubuntu it installs one when it may.
import { spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { findBrowser } from "../src/desktop/find.js";

const ASK = "Install Chromium or Google Chrome, or set QM_BROWSER to the path of one.";

/** The browser's path. Throws one sentence that says what to install when there is none. */
export function ensureBrowser({ say = console.log } = {}) {
  const wanted = process.env.QM_BROWSER;
  const found = findBrowser(wanted);
  if (found) return found;
  if (wanted) throw new Error(`QM_BROWSER names no program: ${wanted}`);
  const sudo = adminPrefix();
  if (!isDebian() || !sudo) throw new Error(ASK);
  say("Installing Chromium, which draws the window …");
  const apt = (...args) =>
    spawnSync([...sudo, "apt-get"][0], [...sudo, "apt-get", ...args].slice(1), {
      stdio: ["ignore", "ignore", "pipe"],
      encoding: "utf8",
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    });
  apt("update", "-qq");
  let result = apt("install", "-y", "-qq", "--no-install-recommends", "chromium");
  // Older Ubuntu releases know it only by this name.
  if (result.status !== 0) result = apt("install", "-y", "-qq", "--no-install-recommends", "chromium-browser");
  const installed = findBrowser();
  if (installed) return installed;
  const why = (result.stderr ?? "").trim().split("\n").at(-1);
  throw new Error(`Chromium could not be installed${why ? ` (${why})` : ""}. ${ASK}`);
}

function isDebian() {
  try {
    return /^ID(_LIKE)?=.*\b(debian|ubuntu)\b/m.test(readFileSync("/etc/os-release", "utf8"));
  } catch {
    return false;
  }
}

/** What goes before a command to run it as root, or null when that needs a password. */
function adminPrefix() {
  if (process.getuid?.() === 0) return [];
  return spawnSync("sudo", ["-n", "true"], { stdio: "ignore" }).status === 0 ? ["sudo", "-n"] : null;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  try {
    console.log(ensureBrowser({ say: console.error }));
  } catch (error) {
    console.error(error.message);
    process.exitCode = 1;
  }
}
