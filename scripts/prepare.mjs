// What has to be there before anything runs: a new enough Node, the packages, a browser. Uses nothing but Node itself.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Ends the program with one sentence for the person in front of it. */
export function giveUp(sentence) {
  console.error(sentence);
  process.exit(1);
}

export function preparePackages() {
  const [major, minor] = process.versions.node.split(".").map(Number);
  if (major < 20 || (major === 20 && minor < 11)) {
    giveUp(`Quillmoor needs Node 20.11 or newer; this is ${process.versions.node}. Get it from https://nodejs.org.`);
  }
  if (packagesFit()) return;
  console.log("Installing the packages (only now and after an update)…");
  // Development packages too, whatever NODE_ENV says: they build the app.
  const npm = process.env.npm_execpath?.endsWith(".js") ? [process.execPath, process.env.npm_execpath] : ["npm"];
  const args = ["ci", "--include=dev", "--no-audit", "--no-fund", "--loglevel=error"];
  const { status } = spawnSync(npm[0], [...npm.slice(1), ...args], {
    cwd: root,
    stdio: ["ignore", "ignore", "inherit"],
    shell: process.platform === "win32" && npm.length === 1,
  });
  if (status !== 0) giveUp("The packages could not be installed. Check the network connection, then start again.");
}

/** Whether what is installed is what the lock file names; npm keeps its own list of what it installed. */
function packagesFit() {
  try {
    const packages = (file) => JSON.parse(readFileSync(join(root, file), "utf8")).packages;
    const installed = packages("node_modules/.package-lock.json");
    return Object.entries(packages("package-lock.json")).every(
      ([path, { version, optional }]) => !path || optional || installed[path]?.version === version,
    );
  } catch {
    return false;
  }
}

const PROGRAMS = [
  "chromium",
  "google-chrome-stable",
  "google-chrome",
  "chromium-browser",
  "microsoft-edge",
  "brave-browser",
];

/** Finds the browser that carries the windows, installs it where that can be done unasked, and names it in QM_BROWSER. */
export async function prepareBrowser() {
  if (process.env.QM_BROWSER) return;
  let browser = await findBrowser();
  if (!browser && installBrowser()) browser = await findBrowser();
  if (!browser)
    giveUp("Quillmoor shows its windows through Chromium: install Chromium or Google Chrome, then start again.");
  process.env.QM_BROWSER = browser;
}

async function findBrowser() {
  if (process.platform === "linux") {
    for (const name of PROGRAMS) {
      const folder = (process.env.PATH ?? "").split(":").find((folder) => folder && existsSync(join(folder, name)));
      if (folder) return join(folder, name);
    }
  }
  const { Launcher } = await import("chrome-launcher");
  try {
    return Launcher.getFirstInstallation();
  } catch {
    return undefined;
  }
}

/** On Debian and Ubuntu, as root or where sudo asks for no password. */
function installBrowser() {
  if (process.platform !== "linux" || !existsSync("/usr/bin/apt-get")) return false;
  const quiet = (program, ...args) =>
    spawnSync(program, args, {
      stdio: "ignore",
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    }).status === 0;
  const isRoot = process.getuid() === 0;
  if (!isRoot && !quiet("sudo", "-n", "true")) return false;
  console.log("Installing Chromium, which carries the windows (only now)…");
  // Ubuntu's own package is a sandboxed one that may not read the app's home folder; Chrome's is a plain one.
  if (/^ID(_LIKE)?=.*ubuntu/m.test(readFileSync("/etc/os-release", "utf8"))) {
    return quiet(process.execPath, join(root, "node_modules/playwright-core/cli.js"), "install", "chrome");
  }
  const apt = (...args) => (isRoot ? quiet("apt-get", ...args) : quiet("sudo", "-n", "apt-get", ...args));
  const install = () => apt("install", "-y", "--no-install-recommends", "chromium");
  return install() || (apt("update") && install());
}
