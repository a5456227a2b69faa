// Before the tests that start the app or open the stage: the builds that they all share.
import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { ensureBuilt } from "../../scripts/build.mjs";

export async function setup() {
  const stage = promisify(execFile)(process.execPath, ["tests/stage/build.mjs"]);
  ensureBuilt();
  await stage;
}
