/*
 * Runs `prepareProfile` twice on one temporary folder, with idle Node processes in place of
 * browsers. The lock first names a process of another folder, which must survive, and then the
 * folder's own, which must end.
 */
import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { prepareProfile, windowProfile } from "./profile";

test("a start after a crash keeps the person's settings and ends only the browser of this folder", async () => {
  const folder = mkdtempSync(join(tmpdir(), "profile-"));
  mkdirSync(join(folder, "Default"));
  const file = join(folder, "Default/Preferences");
  writeFileSync(file, JSON.stringify({ profile: { exit_type: "Crashed", name: "P" }, partition: { zoom: 3 } }));
  const wait = ["-e", "setTimeout(() => {}, 60_000)", "--"];
  const ours = spawn(process.execPath, [...wait, `--user-data-dir=${folder}`, "--app=x"]);
  // This folder's name begins with ours, so only the space that `isOurs` expects after the folder
  // tells the two apart.
  const other = spawn(process.execPath, [...wait, `--user-data-dir=${folder}-2`, "--app=x"]);
  const ended = new Promise((resolve) => ours.once("exit", resolve));

  symlinkSync(`old-name-${other.pid}`, join(folder, "SingletonLock"));
  await prepareProfile(folder, windowProfile(1.2));
  expect(other.exitCode).toBeNull();

  // The first run removed the lock, so the link can be made again. What follows the last dash is
  // read as the process number.
  symlinkSync(`old-name-${ours.pid}`, join(folder, "SingletonLock"));
  await prepareProfile(folder, windowProfile(1.44));
  await ended;
  expect(other.exitCode).toBeNull();
  other.kill();

  expect(readdirSync(folder)).toEqual(["Default"]);
  const settings = JSON.parse(readFileSync(file, "utf8"));
  expect(settings.profile).toMatchObject({ exit_type: "Normal", name: "P" });
  expect(settings.partition.zoom).toBe(3);
  // The second run's zoom replaced the first's: log 1.44 / log 1.2 = 2.
  expect(settings.partition.default_zoom_level.x).toBeCloseTo(2);
  rmSync(folder, { recursive: true });
});
