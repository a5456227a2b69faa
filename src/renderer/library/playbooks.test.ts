/*
 * Tests the playbook store that keeps unsaved changes as a list of functions and replays them on
 * whatever the main process told last. The main process is made up: a save waits in `saves` until
 * finish is called, and push delivers rules as if another window had saved them. The store is
 * shared by the tests, so changes left unsaved would be replayed in the next one.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { PlaybookRule } from "../../shared/library/playbook";
import { connect } from "../ui/qm";
import { toastsNow } from "../ui/toasts";
import { addRule, changeRule, fixRule, followPlaybooks, removeRule, rulesNow } from "./playbooks";
import { useShowing } from "./showing";

const rule = (id: string, when = ""): PlaybookRule => ({ id, mode: "on-demand", when, strength: "soft" });

/** What the main process holds; each save waits there until the test lets it through. */
let file: PlaybookRule[];
let saves: { rules: PlaybookRule[]; finish(refusal?: string): Promise<void> }[];
let push: (scope: string | null, rules: PlaybookRule[]) => void;
const settle = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(async () => {
  file = [rule("a"), rule("b")];
  saves = [];
  connect({
    ask: async (channel, args) => {
      if (channel === "playbook:get") return { global: file, workspace: [] };
      const rules = args[1] as PlaybookRule[];
      return new Promise((resolve, reject) => {
        const finish = async (refusal?: string) => {
          if (refusal) reject(new Error(refusal));
          else {
            file = rules;
            // Arrives before the answer, while the change still counts as unsaved. It is then
            // replayed on rules that already contain it, which must come to the same result.
            push(null, rules);
            resolve(rules);
          }
          await settle();
        };
        saves.push({ rules, finish });
      });
    },
    tell: () => {},
    hear: (channel, listener) => {
      if (channel === "playbook") push = listener as never;
      return () => {};
    },
    pathOf: async () => "",
  });
  // Loading is asynchronous; without the wait below, a test would start on an empty playbook.
  followPlaybooks(undefined);
  await settle();
});

test("while a letter is saved the next ones wait, and the last is saved last", async () => {
  for (const when of ["w", "wh", "whe", "when"]) changeRule(null, "a", { when });
  expect(saves.map(({ rules }) => rules[0]!.when)).toEqual(["w"]);
  // The answer drops just the one change that this save carried. The three made since stay on the
  // list and go together in the second save.
  await saves[0]!.finish();
  expect(rulesNow(null)[0]!.when).toBe("when");
  await saves[1]!.finish();
  expect([saves.length, file[0]!.when]).toEqual([2, "when"]);
});

test("what another window adds while one types here stays, here and in what is saved", async () => {
  changeRule(null, "a", { when: "x" });
  await saves[0]!.finish();
  // Nothing is unsaved here, so the pushed rules are taken as they are. The next change is then
  // built on them, and its save carries "theirs" too.
  push(null, [...file, rule("theirs")]);
  changeRule(null, "b", { when: "y" });
  expect(saves[1]!.rules.map(({ id, when }) => id + when)).toEqual(["ax", "by", "theirs"]);
  // This push comes while the change to b is on its way. The change is replayed on the new list: b
  // gets its "y" again, "more" appears, and a is gone because the push no longer has it.
  push(null, [rule("b"), rule("theirs"), rule("more")]);
  expect(rulesNow(null).map(({ id, when }) => id + when)).toEqual(["by", "theirs", "more"]);
  // Lets the save through so that no change stays behind for the next test.
  await saves[1]!.finish();
});

test("a change that couldn't be saved stays in sight and goes along with the next", async () => {
  addRule(null, "c");
  // Replayed after the first, this finds c and adds nothing, so the list grows to three rules and
  // not four.
  addRule(null, "c");
  await saves[0]!.finish("The disk is full.");
  expect([rulesNow(null).length, toastsNow().at(-1)?.text]).toEqual([3, "The disk is full."]);
  await vi.waitFor(() => expect(saves).toHaveLength(2));
  // A failed save takes no change off the list, so c is still there for the save that the removal
  // starts.
  await saves[1]!.finish("The disk is full.");
  removeRule(null, "a");
  expect(saves[2]!.rules.map(({ id }) => id)).toEqual(["b", "c"]);
  await saves[2]!.finish();
  expect(rulesNow(null).map(({ id }) => id)).toEqual(["b", "c"]);
});

// Its two saves are never answered, so their changes stay in the store; a test placed after this
// one would start with them.
test("a rule is mended in the playbook that has it", async () => {
  push("/shop", [rule("b")]);
  fixRule("/shop", "b", "step");
  fixRule("/shop", "a", "firm");
  fixRule("/shop", "nowhere", "firm");
  expect([rulesNow("/shop")[0]!.mode, rulesNow(null).map(({ mode, strength }) => mode + strength)]).toEqual([
    "step",
    ["on-demandhard", "on-demandsoft"],
  ]);
  // One for each playbook that changed. The id found in neither sent nothing.
  expect(saves).toHaveLength(2);
  // Changes no rule but opens the playbook at it, under Everywhere, since only that one has a.
  fixRule("/shop", "a", "when");
  expect(useShowing.getState()).toMatchObject({ section: "playbook", everywhere: true, point: "a" });
});
