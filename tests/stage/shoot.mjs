// Takes pictures of the stage's scenes: `node tests/stage/shoot.mjs [part of a name …] [--narrow] [--wide]`.
// Prints the pictures' paths. Both sizes unless one is named.
import { mkdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createServer } from "vite";

const args = process.argv.slice(2);
const parts = args.filter((arg) => !arg.startsWith("--"));
const sizes = ["wide", "narrow"].filter((size) => args.includes(`--${size}`));

const folder = process.env.SHOTS || join(tmpdir(), `shots-${process.env.USER ?? "qm"}-${process.pid}`);
mkdirSync(folder, { recursive: true });

// Vite loads the TypeScript next door.
const loader = await createServer({
  configFile: false,
  server: { middlewareMode: true, hmr: false, watch: null },
  appType: "custom",
});
const { openStage } = await loader.ssrLoadModule(new URL("./browser.ts", import.meta.url).pathname);
const stage = await openStage();
try {
  const names = (await stage.names()).filter((name) => !parts.length || parts.some((part) => name.includes(part)));
  for (const name of names) {
    for (const size of sizes.length ? sizes : ["wide", "narrow"]) {
      const page = await stage.open(name, size);
      // What a view loads late, as the code editor, belongs to the picture.
      await page.waitForLoadState("networkidle");
      await page.waitForTimeout(1500);
      const path = join(folder, `${name.replaceAll("/", "-")}-${size}.png`);
      await page.screenshot({ path });
      console.log(path);
      await page.close();
    }
  }
} finally {
  await loader.close();
}
// The stage's browser stays until its process ends.
process.exit();
