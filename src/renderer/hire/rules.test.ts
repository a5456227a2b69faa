/*
 * Checks the pure rules behind the hire form: how a role changes the fields, what ends up in the
 * hire options, which account is used and how leftovers are worded. Two made-up programs with
 * different models, modes and capabilities stand in for real ones, and a blank set of fields is
 * the base that the tests spread and alter. Several tests feed one result into the next call,
 * because the memory of earlier roles lives in the fields themselves.
 */
import { expect, test } from "vitest";
import type { Leftover } from "../../shared/agents";
import type { Role } from "../../shared/projects";
import type { ProviderSummary } from "../../shared/providers";
import { BUILT_IN_ROLES } from "../../shared/roles";
import { applyRole, chosen, chosenAccount, type Fields, optionsOf, parsePick, whyNotReused, workIn } from "./rules";

/**
 * Builds just the parts of a provider that the rules read, hence the cast. The empty value heads
 * both lists, as the program's default; models of "agy" get an empty `efforts` list, so an effort
 * can be seen to drop out.
 */
const program = (id: string, models: string[], modes: string[], can = {}) =>
  ({
    id,
    capabilities: can,
    models: ["", ...models].map((value) => ({ value, label: value, ...(id === "agy" && { efforts: [] }) })),
    hireModes: ["", ...modes].map((value) => ({ value, label: value, hint: "" })),
  }) as unknown as ProviderSummary;
const claude = program("claude", ["opus", "sonnet"], ["acceptEdits", "plan"]);
/**
 * Spells its mode "accept-edits" where the other has "acceptEdits", so a mode carried from one
 * program to the other is not found.
 */
const agy = program("agy", ["gemini"], ["plan", "accept-edits"], { budget: false, chrome: false, remote: true });

const own = { model: "", effort: "", mode: "", chrome: false, remote: false };
const fields: Fields = {
  ...own,
  own,
  role: "",
  provider: "claude",
  name: "",
  hint: "",
  budget: "",
  instructions: "",
  brought: "",
  inPlace: false,
  base: "",
};
/**
 * Looked up by title, so renaming a built-in role breaks these tests.
 */
const role = (title: string) => BUILT_IN_ROLES.find((one) => one.title === title)!;

test("a role brings its job and leaves what is the person's", () => {
  const explorer = applyRole({ ...fields, budget: "3", inPlace: true }, role("Explorer"), [claude], {});
  expect(explorer).toMatchObject({ name: "scout", mode: "plan", budget: "3", inPlace: true });
  expect(applyRole({ ...fields, name: "ann" }, role("Explorer"), [claude], {}).name).toBe("ann");
  // Dropping the role clears just its id. The name and mode it brought remain until another role
  // is applied.
  const blank = applyRole(explorer, undefined, [claude], {});
  expect(blank).toEqual({ ...explorer, role: "" });
});

test("what a role says nothing of stays as the person chose it, also after one that said otherwise", () => {
  const choices = { model: "sonnet", effort: "high", mode: "manual", chrome: true };
  // `chosen` writes the choices to the fields and to `own`, and the copy in `own` is what later
  // roles fall back on.
  const mine = { ...chosen(fields, choices), instructions: "Mind the tax." };
  const saved: Role = {
    ...role("Explorer"),
    options: { model: "opus", effort: "low", instructions: "Look.", chrome: false },
  };
  // The role's options replace the built-in ones here and have no permission mode, so "manual"
  // comes from `own`.
  const explorer = applyRole(mine, saved, [claude], {});
  expect(explorer).toMatchObject({ ...saved.options, mode: "manual", instructions: "Look.\n\nMind the tax." });
  const tester = applyRole(explorer, role("Test writer"), [claude], {});
  expect(tester.mode).toBe("acceptEdits");
  // Dropped for a moment, a role still takes its words along.
  // "scout" went with the explorer, a name of their own stays.
  expect([tester.name, applyRole({ ...explorer, name: "ann" }, role("Test writer"), [claude], {}).name]).toEqual([
    role("Test writer").nameHint,
    "ann",
  ]);
  // Two roles and a dropped one later, the person's four choices are back, since applying a role
  // never writes to `own`.
  const fixer = applyRole(applyRole(tester, undefined, [claude], {}), role("Bug fixer"), [claude], {});
  expect(fixer).toMatchObject(choices);
  expect(fixer.instructions).toBe(`${role("Bug fixer").options.instructions}\n\nMind the tax.`);
});

test("the settings' model for a role wins unless the role names its own, on a program that is ready", () => {
  const settings = { Explorer: "agy|gemini" };
  expect(applyRole(fields, role("Explorer"), [claude, agy], settings)).toMatchObject({
    provider: "agy",
    model: "gemini",
  });
  // The picked program is not in the list, so the form's own provider stays. "gemini" is not among
  // that one's models and becomes the empty default.
  expect(applyRole(fields, role("Explorer"), [claude], settings)).toMatchObject({ provider: "claude", model: "" });
  const own: Role = { ...role("Explorer"), options: { model: "opus", effort: "high" } };
  expect(applyRole(fields, own, [claude], { Explorer: "sonnet" })).toMatchObject({ model: "opus", effort: "high" });
  // In "|x" the bar is at index 0, so there is no program before it and the whole text counts as
  // the model.
  expect([parsePick("other|x"), parsePick("|x"), parsePick("sonnet")].map((pick) => pick.model)).toEqual([
    "x",
    "|x",
    "sonnet",
  ]);
});

test("only what the program has is asked for", () => {
  const all = { ...fields, effort: "high", mode: "acceptEdits", budget: "2.5", chrome: true, remote: true };
  // `remote` is missing from the result because it needs a capability that is set, while budget
  // and chrome pass unless set to false. The account "" is kept, as just undefined leaves it out.
  expect(optionsOf({ ...all, instructions: "  be brief " }, claude, "", role("Explorer"))).toEqual({
    provider: "claude",
    effort: "high",
    permissionMode: "acceptEdits",
    budgetUsd: 2.5,
    instructions: "be brief",
    chrome: true,
    account: "",
    role: "Explorer",
  });
  expect(optionsOf(all, agy, undefined, undefined)).toEqual({ provider: "agy", remote: true });
  // A comma is dropped as a thousands mark when exactly three digits follow and a digit from 1 to
  // 9 comes earlier in the number: "$1,000" gives 1000. In "0,125" there is no such digit, so the
  // comma turns into a decimal point.
  const sums = { "2,50": 2.5, "$2.5": 2.5, " 2.5 USD": 2.5, "0,125": 0.125, "$1,000": 1000, "1,200,000.50": 1200000.5 };
  for (const [budget, sum] of Object.entries(sums))
    expect(optionsOf({ ...fields, budget }, claude, undefined, undefined).budgetUsd).toBe(sum);
  // "none" parses to NaN, which fails the `> 0` test just as 0 and -1 do.
  for (const budget of ["0", "-1", "none"])
    expect(optionsOf({ ...fields, budget }, claude, undefined, undefined)).toEqual({ provider: "claude" });
});

test("a removed account falls back to the default one, then to the program's own", () => {
  const accounts = [{ id: "work", name: "Work", provider: "claude" }];
  expect(chosenAccount("gone", accounts, "work")).toBe("work");
  // The empty id is a real choice, the program's own login, and so it beats the default account.
  expect(chosenAccount("", accounts, "work")).toBe("");
  expect(chosenAccount(undefined, accounts, "gone")).toBe("");
});

test("what an earlier agent left, in words", () => {
  const left: Leftover = {
    branch: "qm/a",
    path: "/a",
    hasBranch: true,
    hasFolder: true,
    registered: true,
    unmerged: 1,
    dirty: 2,
  };
  expect(workIn(left)).toEqual(["1 commit not merged", "2 files with uncommitted changes"]);
  expect(workIn({ ...left, unmerged: 0, dirty: 1, registered: false })).toEqual([
    "1 item in a folder git does not know",
  ]);
  // The missing branch is tested first, and an unregistered folder matters just when there is a
  // folder at all.
  expect([
    whyNotReused(left),
    whyNotReused({ ...left, registered: false }),
    whyNotReused({ ...left, hasBranch: false }),
  ]).toEqual(["", expect.stringContaining("not one git knows"), expect.stringContaining("no branch left")]);
});
