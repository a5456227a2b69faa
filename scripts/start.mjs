// `npm start`: everything from a fresh checkout to the open window.
import { delimiter, join } from "node:path";
import { pathToFileURL } from "node:url";
import { prepareBrowser } from "./browser.mjs";
import { ensureBuilt, holdBuild } from "./build.mjs";
import { preparePackages } from "./prepare.mjs";

endWithNpm();
preparePackages();
prepareBrowser();
const build = ensureBuilt();
holdBuild(build);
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
await import(pathToFileURL(join(build, "main/index.js")).href);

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
