// Finds the browser that draws the app's windows; on Debian and Ubuntu it installs one when it may.
import { spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { findBrowser } from "../src/desktop/find.js";
import { giveUp, root } from "./prepare.mjs";

const LIGHT = "chromium-headless-shell";
const ASK = "Install Chromium or Google Chrome, or set QM_BROWSER to the path of one, then start again.";

/** The browser's path; without one the program ends with a sentence that says what to install. */
export function prepareBrowser() {
  const wanted = process.env.QM_BROWSER;
  const found = findBrowser(wanted);
  if (found) return found;
  if (wanted) giveUp(`QM_BROWSER names no program: ${wanted}`);
  const install = installer();
  if (!install) giveUp(`Quillmoor draws its windows with Chromium. ${ASK}`);
  console.log("Installing Chromium, which draws the windows (only now)…");
  const why = install();
  return findBrowser() ?? giveUp(`Chromium could not be installed${why ? ` (${why})` : ""}. ${ASK}`);
}

/**
 * The tests open most of their pages in a Chromium without windows of its own: there they cost half the time. Where it
 * can't be had, they take the whole one.
 */
export function prepareTestBrowser() {
  if (process.env.QM_BROWSER || findBrowser(LIGHT)) return;
  const install = installer(LIGHT);
  if (!install) return;
  console.log("Installing Chromium's headless shell, which makes the tests quicker (only now)…");
  install();
}

/**
 * What installs a browser here, as root or where sudo asks for no password; it gives the reason when it fails. There is
 * none where the system doesn't have that one.
 */
function installer(program = "chromium") {
  let system = "";
  try {
    system = readFileSync("/etc/os-release", "utf8");
  } catch {
    // No Linux, or none that tells what it is.
  }
  const prefix = process.getuid?.() === 0 ? [] : ["sudo", "-n"];
  if (!/^ID(_LIKE)?=.*\b(debian|ubuntu)\b/m.test(system) || (prefix.length && run("sudo", "-n", "true"))) return null;
  // An install goes on when its start is cut short: the next start waits for it, and finds what it installed.
  const apt = (...args) => run(...prefix, "apt-get", "-o", "DPkg::Lock::Timeout=600", ...args);
  // Ubuntu's own package is a snap, which needs a running snapd.
  if (/^ID(_LIKE)?=.*\bubuntu\b/m.test(system)) {
    if (program === LIGHT) return null;
    return () => {
      apt("check");
      return run(process.execPath, `${root}/node_modules/playwright-core/cli.js`, "install", "chrome");
    };
  }
  return () => {
    apt("update", "-qq");
    return apt("install", "-y", "-qq", "--no-install-recommends", "--no-remove", program);
  };
}

/** Nothing when the program did its work, else its last words. */
function run(program, ...args) {
  const { status, stderr, error } = spawnSync(program, args, {
    stdio: ["ignore", "ignore", "pipe"],
    encoding: "utf8",
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  });
  return status === 0 ? "" : error?.message || stderr.trim().split("\n").at(-1) || `exit code ${status}`;
}
