/*
 * Checks what compile makes of a playbook: the opening text, the reminder and the lists of ids
 * beside them. One small set of items and rules goes through it with and without the library's
 * tools, since that decides whether long texts are pointed at or written out. The last test hands
 * the reminder to isRulebook, which has to recognise what compile produces.
 */
import { describe, expect, test } from "vitest";
import { tokens } from "../../shared/library/document";
import type { LibraryText } from "../../shared/library/items";
import { OPENING_BUDGET, type PlaybookRule } from "../../shared/library/playbook";
import { isRulebook } from "../providers/rulebook";
import { compile } from "./compile";

const item = (id: string, body: string, kind: LibraryText["kind"] = "skill"): [string, LibraryText] => [
  id,
  { id, kind, name: id, description: "", body, source: "new", dir: "", tokens: { description: 0, body: tokens(body) } },
];
const rule = (
  id: string,
  mode: PlaybookRule["mode"],
  strength: PlaybookRule["strength"] = "soft",
  when = "",
): PlaybookRule => ({ id, mode, strength, when });

/**
 * No item is called "gone", though a rule names it. The body of "long" counts for more than the
 * 300 tokens that compile writes out when the agent can fetch.
 */
const items = new Map([
  item("tests-first", "Write the failing test first.\n\n\nRun the whole suite before you commit.", "instruction"),
  item("release-notes", "…"),
  item("migrations", "…"),
  item("long", "x".repeat(1201)),
]);
/**
 * The brackets inside "when" end up within those of the reminder, which makes it harder to
 * recognise.
 */
const notes = rule("release-notes", "on-demand", "medium", "you write notes (for a release)");

describe("a playbook", () => {
  const rules = [
    rule("tests-first", "always"),
    rule("gone", "always", "hard"),
    notes,
    rule("migrations", "step", "hard"),
  ];

  test("tells an agent with the library's tools what to follow, what to read, and when", () => {
    // The rule for "gone" is dropped, so migrations is the one hard rule left and the reminder
    // names it in library_get. As a "step" rule it shows in the reminder but not in the core, and
    // hardIds stays empty because it takes on-demand rules only.
    expect(compile(rules, items, { canFetch: true })).toMatchObject({
      core: `Always follow:
- tests-first: Write the failing test first.
Run the whole suite before you commit.

Library: call library_index to see what is available for this workspace, and library_get(id) to read an item before doing the task it covers.
When it applies:
- you write notes (for a release): release-notes`,
      reminder:
        "Reminder: release-notes (you write notes (for a release)); migrations (when it applies). Decide silently which of these apply to this request; do not mention this in your reply. If one does, read it first with library_get('migrations'). If you pass over one that could plausibly apply, call library_skip(id, reason); say nothing about the rest.",
      indexIds: ["tests-first", "release-notes", "migrations"],
      skills: [{ id: "release-notes" }, { id: "migrations" }],
      mediumIds: ["release-notes"],
      hardIds: [],
    });
  });

  test("tells an agent without them only what it can follow", () => {
    const { core, reminder } = compile([...rules, rule("long", "always")], items, { canFetch: false });
    // The s flag lets the dot cross lines, and the closing $ proves that no hint about library_get
    // follows.
    expect(core).toMatch(/^Always follow:\n- tests-first: .+commit\.\n- long: x{1201}$/s);
    expect(reminder).toBe("Reminder: release-notes (you write notes (for a release)); migrations (when it applies).");
  });

  test("points at long texts, and says when it costs too much", () => {
    const { core, coreTokens } = compile([rule("long", "always")], items, { canFetch: true });
    // A pointer alone brings in the sentence on how to read items, even without an on-demand rule.
    expect(core).toMatch(/^Always follow:\n- long: read it first with library_get\('long'\).+it covers\.$/s);
    expect(coreTokens).toBeLessThan(OPENING_BUDGET);
    expect(compile([rule("long", "always")], items, { canFetch: false }).coreTokens).toBeGreaterThan(OPENING_BUDGET);
    // Off beats hard: such a rule leaves no trace in either text.
    expect(compile([rule("long", "off", "hard")], items, { canFetch: true })).toMatchObject({ core: "", reminder: "" });
  });

  test("has a reminder that the chat knows again, whatever its sentences hold", () => {
    const { reminder } = compile(rules, items, { canFetch: true });
    // Tried alone, with a message after it, and with a bracket and full stop inside a sentence.
    for (const text of [reminder, `${reminder}\nmore`, "Reminder: a (b (c); d). x).\nmore"]) {
      expect(isRulebook(text)).toBe(true);
    }
    expect(isRulebook("Reminder: style (see the guide). Mind it.")).toBe(false);
  });
});
