// Before the tests that start the app or open the stage: the builds that they all share.
import { execFile } from "node:child_process";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { ensureBuilt } from "../../scripts/build.mjs";

export async function setup() {
  const stage = promisify(execFile)(process.execPath, ["tests/stage/build.mjs"]);
  ensureBuilt();
  await stage;
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await setup();
