// usage: node /tmp/rw-run.mjs script.mjs ; runs with stage
import { createServer } from "vite";
const loader = await createServer({ configFile: false, server: { middlewareMode: true, hmr: false, watch: null }, appType: "custom" });
const { openStage } = await loader.ssrLoadModule(process.cwd()+"/tests/stage/browser.ts");
const stage = await openStage();
// A dynamic import resolves a relative path against this module's folder, not the working
// directory, so give the script's path as absolute.
try { await (await import(process.argv[2])).default(stage); } finally { await stage.close(); await loader.close(); }
