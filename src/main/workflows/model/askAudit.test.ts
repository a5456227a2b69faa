/*
 * Checks both ends of an audit exchange without calling a model: synthetic diffs of exact length
 * go into the prompt builder, and handmade replies go through the parser.
 */
import { expect, test } from "vitest";
import { auditPrompt, parseAudit } from "./askAudit";

const plan = { goal: "Mend the door.", assumptions: [], outOfScope: ["Paint"], questions: [] };
/**
 * The 2 covers the plus sign and the last newline, so each file is exactly `size` characters and
 * two lines long.
 */
const file = (name: string, size: number) => {
  const head = `diff --git a/${name} b/${name}\n`;
  return `${head}+${"x".repeat(size - head.length - 2)}\n`;
};

test("a question holds the plan and as many whole files as fit", () => {
  const small = auditPrompt(plan, file("a", 100));
  expect(small.prompt.match(/^## .*/gm)).toEqual(["## Goal", "## Assumptions", "## Out of scope", "## Diff"]);
  expect(small.prompt).toContain("## Assumptions\n- none\n\n## Out of scope\n- Paint\n");
  expect(small).toMatchObject({ files: 1, lines: 2, truncated: false });

  const options = { additions: ["The window"], focus: " Look at the hinges. " };
  // Two files make 30,000 characters; the third would pass the default limit of 40,000, so it is
  // left out whole.
  const large = auditPrompt(plan, ["a", "b", "c"].map((name) => file(name, 15_000)).join(""), options);
  expect(large).toMatchObject({ files: 2, lines: 4, truncated: true });
  expect(large.prompt).toContain(
    "## Diff (too big to send whole. Only the first 2 of 3 files are shown)\ndiff --git a/a",
  );
  expect(large.prompt).toContain("by the person: in scope\n- The window\n\n");
  expect(large.prompt).toContain("to look at as well\nLook at the hinges.\n\n");

  // A first file is shown even when too long, cut to the limit; `truncated` compares file counts,
  // here 1 of 1.
  const one = auditPrompt(plan, file("a", 50_000));
  expect(one.truncated).toBe(false);
  expect(one.prompt.split("## Diff\n")[1]).toHaveLength(40_000);
});

test("findings are read out of whatever a model says around them", () => {
  const found = { kind: "out-of-scope", files: ["a.ts", 1, ""], file: "", text: ` ${"x".repeat(400)}` };
  const reply = { findings: [found, { kind: "style", text: "Ugly" }, { kind: "goal-unmet", text: " " }, null] };
  // Parsing fails from the brace of `{it}`, so the search moves on to the next one.
  expect(parseAudit(`Here {it} is:\n\`\`\`json\n${JSON.stringify(reply)}\n\`\`\``)).toEqual([
    { kind: "out-of-scope", files: ["a.ts"], text: `${"x".repeat(299)}…` },
  ]);
  expect(parseAudit(JSON.stringify({ findings: Array(12).fill({ kind: "goal-unmet", text: "No" }) }))).toHaveLength(10);
  expect(["All is well.", '{"findings": "none"}'].map(parseAudit)).toEqual([undefined, undefined]);
});
