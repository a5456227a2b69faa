// `npm start`: everything from a fresh checkout to the open window.
import { readFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { pathToFileURL } from "node:url";
import { isRunning } from "../src/desktop/lock.js";
import { homeFolder } from "../src/main/app/homeFolder.js";
import { prepareBrowser } from "./browser.mjs";
import { buildFolder, ensureBuilt, lastBuild } from "./build.mjs";
import { preparePackages, root } from "./prepare.mjs";
import { holdBuild, isUsed } from "./running.mjs";

endWithNpm();
const home = homeFolder(readFileSync(join(root, "package.json"), "utf8"));
await leaveToRunning();
await preparePackages();
prepareBrowser();
if (
  process.platform === "linux" &&
  !process.env.DISPLAY &&
  !process.env.WAYLAND_DISPLAY &&
  process.env.QM_HIDDEN !== "1"
) {
  process.env.QM_HIDDEN = "1";
  console.log("There is no display here, so Quillmoor runs without showing its window. Ctrl+C ends it.");
}
leaveNpm();
await import(pathToFileURL(join(await prepareBuild(), "main/index.js")).href);

/**
 * The build that fits the sources. The browser takes longest, so that of the last start begins with it, before anybody has
 * looked whether it still fits.
 */
async function prepareBuild() {
  const last = lastBuild();
  // Builds of before knew no such beginning.
  const ahead = last && (await import(pathToFileURL(join(last, "main/ahead.js")).href).catch(() => undefined));
  const letGo = ahead && holdBuild(last, home);
  await ahead?.begin(home);
  const build = buildFolder();
  if (build === last && ahead) return last;
  await ahead?.callOff();
  letGo?.();
  holdBuild(ensureBuilt(build), home);
  return build;
}

/** Where the app runs already, its window comes to the front and this start ends; its packages and build stay as they are. */
async function leaveToRunning() {
  const slow = setTimeout(() => console.log("Quillmoor is still ending; it starts again right after."), 1_000);
  // What can't be asked is told by the app's own start.
  const runs = await isRunning(home).catch(() => false);
  clearTimeout(slow);
  if (!runs) return;
  console.log(
    isUsed(buildFolder())
      ? "Quillmoor runs already."
      : "Quillmoor runs already, in another version than the one here. To start this one, end it first: close its windows, or press Ctrl+C where it was started.",
  );
  process.exit(0);
}

/** Who kills npm means the app; npm passes on only what it can hear. */
function endWithNpm() {
  if (process.env.npm_lifecycle_event !== "start") return;
  const npm = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === npm) return;
    clearInterval(watch);
    process.kill(process.pid, "SIGTERM");
  }, 500);
  watch.unref();
}

/** What npm tells its scripts is not for the agents: theirs would install into this one's places, and nvm refuses to work. */
function leaveNpm() {
  const told =
    /^(INIT_CWD|npm_(command|(node_)?execpath|(lifecycle|package)_.*|config_((global_|local_)?prefix|user_agent|npm_version|node_gyp)))$/;
  for (const name of Object.keys(process.env)) if (told.test(name)) delete process.env[name];
  const folders = (process.env.PATH ?? "").split(delimiter);
  process.env.PATH = folders.filter((folder) => !/[\\/]node_modules[\\/]/.test(folder)).join(delimiter);
}
