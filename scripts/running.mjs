// Who runs from this folder. Each start notes itself in the build that it loads from.
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { isRunning } from "../src/desktop/lock.js";

/**
 * Notes that this process runs from the build, on that home folder: its windows load from there as long as it lives, or
 * until the build is let go with what this returns.
 */
export function holdBuild(build, home) {
  const note = join(build, `used-by-${process.pid}`);
  try {
    writeFileSync(note, home);
  } catch {
    // Who may not write here doesn't remove builds either.
    return () => {};
  }
  const letGo = () => rmSync(note, { force: true });
  process.on("exit", letGo);
  return letGo;
}

/** The notes of processes that live; after a restart of the computer the number may be another program's. */
function notes(build) {
  if (!statSync(build, { throwIfNoEntry: false })?.isDirectory()) return [];
  return readdirSync(build).filter((name) => {
    const pid = /^used-by-(\d+)$/.exec(name)?.[1];
    return pid !== undefined && isAlive(Number(pid));
  });
}

export const isUsed = (build) => notes(build).length > 0;

export function isAlive(pid) {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return error.code === "EPERM";
  }
}

/** Whether an app runs from one of the builds, whatever its home folder; its window comes to the front. */
export async function runsFrom(dist) {
  const homes = new Set();
  for (const name of existsSync(dist) ? readdirSync(dist) : []) {
    for (const note of notes(join(dist, name))) homes.add(readFileSync(join(dist, name, note), "utf8"));
  }
  for (const home of homes) if (home && (await isRunning(home))) return true;
  return false;
}
