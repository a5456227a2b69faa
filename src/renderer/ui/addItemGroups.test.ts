/*
 * Checks how library items are labelled by their source, gathered into sorted groups, and found by
 * typed words. The items are built with name and source alone unless a case needs more.
 */
import { expect, it } from "vitest";
import { groupItems, matchesItem, type OfferedItem, originOf } from "./addItemGroups";

const item = (name: string, source: string, given: Partial<OfferedItem> = {}): OfferedItem => ({
  ...{ id: name, kind: "skill", name, description: "", source },
  ...given,
});

it("names where items came from, known places first", () => {
  const labels = ["Claude plugin pdf-tools", "Claude plugin team-skills", "Claude plugin anthropic-skills", "acme/x"];
  expect(labels.map((source) => originOf(source).label)).toEqual([
    "Pdf tools skills",
    "Team skills",
    "Anthropic skills",
    "acme/x",
  ]);
  const sources = [
    "built-in",
    "new",
    "zoo/x",
    "~/.claude/skills",
    "acme/x",
    "Claude plugin b",
    "Claude plugin a",
    "new",
  ];
  const groups = groupItems(
    sources.map((source, at) => item(`item-${at}`, source)),
    "",
  );
  // Rank decides first, then the label: acme/x, the person's own skills and zoo/x share rank 2, so
  // the alphabet mixes them. Both "new" items land in one group though they stand apart.
  expect(groups.map(({ label, items }) => `${label} ${items.length}`)).toEqual([
    "A skills 1",
    "B skills 1",
    "acme/x 1",
    "Your Claude skills 1",
    "zoo/x 1",
    "Instructions & prompts 2",
    "Quillmoor 1",
  ]);
});

it("finds an item by words from anything that the menu says of it", () => {
  const notes = item("Release notes", "~/.claude/skills", { description: "What customers read", kind: "prompt" });
  // A blank query splits into empty words, which every text includes. "your claude" matches
  // through the label alone.
  const found = ["", "  ", "notes CUSTOMERS", "your claude", "prompt release"].map((query) =>
    matchesItem(notes, query),
  );
  expect(found).toEqual([true, true, true, true, true]);
  expect(matchesItem(notes, "notes skill-set")).toBe(false);
});
