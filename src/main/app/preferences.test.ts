/*
 * Checks on a real file in a temporary folder that a change first takes in what was edited by hand
 * since the last write, and that an unreadable edit costs no setting.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createPreferences } from "./preferences";

test("what the person changes in the file by hand isn't written over", () => {
  const folder = mkdtempSync(join(tmpdir(), "prefs-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, "preferences.json");
  const prefs = createPreferences(file);
  prefs.change({ houseRules: "Be brief." });
  // The text gets longer, so the file's stamp differs from the known one and `change` reads it
  // again.
  writeFileSync(file, JSON.stringify({ ...prefs.get(), keepAwake: false }));
  expect(prefs.change({ sleepIdleMinutes: 5 })).toMatchObject({ houseRules: "Be brief.", keepAwake: false });

  // JSON cut off in the middle can't be parsed: the record in force stays, and the broken text is
  // found again under another name.
  writeFileSync(file, '{"keepAwake": tru');
  expect(prefs.change({ wrapUp: false })).toMatchObject({ houseRules: "Be brief.", keepAwake: false, wrapUp: false });
  const kept = readdirSync(folder).find((name) => name.includes("corrupt"));
  expect(readFileSync(join(folder, kept!), "utf8")).toBe('{"keepAwake": tru');
});
