// `npm run bench [name…]`: runs bench/*.bench.ts and prints each figure beside the yardstick it was measured against.
import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import { pathToFileURL } from "node:url";
import { prepareBrowser } from "./browser.mjs";
import { ensureBuilt } from "./build.mjs";
import { preparePackages, root } from "./prepare.mjs";

await preparePackages();
prepareBrowser();
ensureBuilt();

const wanted = process.argv.slice(2);
const names = readdirSync(join(root, "bench"))
  .filter((file) => file.endsWith(".bench.ts"))
  .map((file) => basename(file, ".bench.ts"))
  .filter((name) => !wanted.length || wanted.includes(name));

// Bundled as the app is, so that what is measured is what runs.
const { build } = await import("vite");
const out = join(root, ".cache/bench");
mkdirSync(out, { recursive: true });
await build({
  root,
  configFile: false,
  publicDir: false,
  logLevel: "warn",
  build: {
    ssr: true,
    outDir: out,
    emptyOutDir: true,
    target: "node20",
    minify: false,
    rolldownOptions: {
      input: Object.fromEntries(names.map((name) => [name, join(root, `bench/${name}.bench.ts`)])),
      // Beside them: the files they share find the project's scripts by their own place, too.
      output: { chunkFileNames: "[name]-[hash].js" },
    },
  },
});

const rows = [];
for (const name of names) {
  try {
    const { default: measure } = await import(pathToFileURL(join(out, `${name}.js`)).href);
    for (const { name: what, ratio, limit, detail } of await measure()) {
      rows.push({
        what,
        ratio: `${ratio.toFixed(2)}×`,
        limit: `${limit}×`,
        fits: ratio <= limit ? "yes" : "NO",
        detail,
      });
    }
  } catch (error) {
    rows.push({ what: name, ratio: "", limit: "", fits: "NO", detail: error.message });
  }
}
rmSync(out, { recursive: true, force: true });

const columns = ["what", "ratio", "limit", "fits", "detail"];
const widths = columns.map((column) => Math.max(column.length, ...rows.map((row) => row[column].length)));
const line = (cells) =>
  console.log(
    cells
      .map((cell, i) => cell.padEnd(widths[i]))
      .join("  ")
      .trimEnd(),
  );
line(columns);
for (const row of rows) line(columns.map((column) => row[column]));
process.exit(rows.length && rows.every((row) => row.fits === "yes") ? 0 : 1);
