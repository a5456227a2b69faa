/*
 * Runs the playbooks against real files in a temporary folder: how a project's rules join those
 * for all, whose rules stand when two windows save, and what is read once a file is damaged. The
 * hooks give each test an empty root and a new `playbooks`, so neither files nor remembered values
 * pass between tests.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { PlaybookRule } from "../../shared/library/playbook";
import { keptFiles } from "../base/kept";
import { createPlaybooks, type Playbooks } from "./playbooks";

let root: string;
let playbooks: Playbooks;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "playbooks-"));
  playbooks = createPlaybooks(root, (project) => project.slice(1));
});
afterEach(() => rmSync(root, { recursive: true }));

const rule = (id: string, mode: PlaybookRule["mode"]): PlaybookRule => ({ id, mode, when: "", strength: "soft" });

test("a project's rules take the place of those for all, and follow them", () => {
  playbooks.save(undefined, [rule("a", "always"), rule("b", "always"), { ...rule("c", "step"), strength: "iron" }]);
  // Neither the bare string here nor `c` above turns up in the results.
  playbooks.save("/shop", [rule("d", "on-demand"), rule("a", "off"), "no rule"]);
  expect(playbooks.rulesFor("/shop")).toEqual([rule("a", "off"), rule("b", "always"), rule("d", "on-demand")]);
  expect([...playbooks.chosenIn("/shop")]).toEqual(["b", "d"]);
  expect([...playbooks.chosenIn()]).toEqual(["a", "b"]);
  expect(playbooks.changedAt("/shop")).toBeGreaterThan(0);
});

test("rules that others changed meanwhile stand, and a window saves all it has where the file is broken by now", () => {
  const opened = playbooks.save(undefined, [rule("a", "always"), rule("b", "always")]);
  const theirs = playbooks.save(undefined, [...opened, rule("theirs", "step")], opened);
  // `opened` has two rules and the file three by now, so nothing is written and those three come
  // back.
  expect(playbooks.save(undefined, [rule("a", "off")], opened)).toEqual(theirs);
  expect(playbooks.read()).toEqual(theirs);
  writeFileSync(join(root, "playbooks", "global.json"), "{");
  const mine = [rule("a", "step"), ...theirs.slice(1)];
  expect(playbooks.save(undefined, mine, theirs)).toEqual(mine);
});

test.each(['{"rules": [', '{"rules": {"a": "always"}}'])(
  "a playbook that reads %s is told of at once, and agents go by what it said before",
  (text) => {
    playbooks.save(undefined, [rule("a", "always")]);
    // Saving doesn't remember what it wrote. Without this read, the last value known would still
    // be the empty list from before the save.
    playbooks.read();
    const file = join(root, "playbooks", "global.json");
    writeFileSync(file, text);
    expect(playbooks.read()).toEqual([rule("a", "always")]);
    const { kept } = keptFiles().find((one) => one.file === file)!;
    // A new instance has no earlier rules to fall back on.
    expect(createPlaybooks(root, String).read()).toEqual([]);
    expect(playbooks.save(undefined, [rule("b", "always")])).toEqual(playbooks.read());
    // The broken text outlives the save that replaced the file.
    expect(readFileSync(kept, "utf8")).toBe(text);
  },
);
