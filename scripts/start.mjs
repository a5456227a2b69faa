// `npm start`: everything from a fresh checkout to the open window.
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { prepareBrowser } from "./browser.mjs";
import { ensureBuilt } from "./build.mjs";
import { preparePackages } from "./prepare.mjs";

endWithNpm();
preparePackages();
prepareBrowser();
const build = ensureBuilt();
if (
  process.platform === "linux" &&
  !process.env.DISPLAY &&
  !process.env.WAYLAND_DISPLAY &&
  process.env.QM_HIDDEN !== "1"
) {
  process.env.QM_HIDDEN = "1";
  console.log("There is no display here, so Quillmoor runs without showing its window. Ctrl+C ends it.");
}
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
