/*
 * Pins down the text that passes between the person, the agent and the office, by plain calls with
 * no shared state. The sentences told to an agent are matched by their ends or whole, so a change
 * of wording shows here. Plans are parsed from Markdown, and the result goes on to the functions
 * that pair questions with answers. Failed commands are checked for their label, the line that
 * explains them, and what is kept of them.
 */
import { expect, test } from "vitest";
import { answersOf, parsePlan, unanswered } from "./plan";
import { checkPassed, nextStepLine, stepDeclined, stepReply } from "./texts";
import { troubleOf, whyFailed } from "./trouble";

test("what the person says comes along, but not without end", () => {
  // The note is trimmed before it is cut to 500, so the two leading spaces cost none of the 600
  // letters' room.
  expect(stepDeclined("A", `  ${"x".repeat(600)}`)).toMatch(/ They said: x{500}$/);
  expect(stepDeclined("A", "  ")).toMatch(/until then\.$/);
  expect(stepReply("A", "changes", "Higher")).toBe(
    'Your step "A" was sent back: Higher Make the change, then call step_done again.',
  );
  expect(stepReply("A", "changes", "", "merge")).toMatch(/sent back\. If that means the step is not needed/);
  // 999 is the last value told in milliseconds; from 1000 on it is seconds, so 1250 reads "1.3 s".
  expect([999, 1250].map((ms) => checkPassed({ name: "A", run: "x", ms }).match(/`x`, (.*?)\)/)?.[1])).toEqual([
    "999 ms",
    "1.3 s",
  ]);
  expect(nextStepLine(undefined)).toBe(" That was the last step.");
});

test("a plan's sections may stand anywhere, and what isn't asked for is passed over", () => {
  const read = parsePlan(`Hello
# Open questions ##
- Which colour?
  - Red
  * Blue
Some words
- How high?
## GOAL
 Mend the door.
## Goal
Another one
## Steps
- [x] no assumption
## Assumptions
* [GUESSED]It is broken.
## Out of scope
- None.`);
  // The first Goal wins over the second, and "None." gives an empty list, not an entry.
  expect(read).toEqual({
    ok: true,
    plan: {
      goal: "Mend the door.",
      assumptions: [{ kind: "guessed", text: "It is broken." }],
      outOfScope: [],
      questions: [
        { text: "Which colour?", options: ["Red", "Blue"] },
        { text: "How high?", options: [] },
      ],
    },
  });
  const answers = { "How high?": " 1 m ", "Which colour?": " " };
  if (read.ok)
    expect([unanswered(read.plan, answers), answersOf(read.plan, answers)]).toEqual([
      ["Which colour?"],
      [{ question: "How high?", answer: "1 m" }],
    ]);
  // The array must match in length too: one problem for the two-line goal, then one for each
  // absent section, in this order.
  expect(parsePlan("## Goal\na\nb")).toMatchObject({
    problems: [/one line/, /Assumptions/, /Out of scope/, /Open questions/].map((part) => expect.stringMatching(part)),
  });
});

test("no question of a plan gets lost", () => {
  const asked = (questions: string) => {
    const read = parsePlan(`## Goal\na\n## Assumptions\nnone\n## Out of scope\nnone\n## Open questions\n${questions}`);
    return read.ok ? read.plan.questions : read.problems;
  };
  const colour = [{ text: "Which colour?", options: ["Red", "Blue"] }];
  expect(asked("1. Which colour?\n   1) Red\n   2) Blue")).toEqual(colour);
  expect(asked("- [ ] Which colour?\n  - [ ] Red\n  - [x] Blue")).toEqual(colour);
  // Text without a bullet is reported as a problem, since dropping it would lose a question.
  expect(asked("Which colour?")).toEqual([expect.stringMatching(/^Open questions has no bullet/)]);
  expect(asked("None, the request says it all.")).toEqual([]);
});

// Both commits run the same command, so the error text decides their label. "digit" contains "git"
// but must not count as it.
test.each<[string, string, string | undefined]>([
  ["cd x && git push", "Permission denied (publickey).", "permission"],
  ["git commit -m x", "Quillmoor: this commit is held. Not yet", "hook"],
  ["git commit -m x", "Please tell me who you are", "identity"],
  ["git fetch", "Could not resolve host: example.com", "network"],
  ["git merge x", "CONFLICT", "other"],
  ["npm run test", "1 failed", "tests"],
  ["npx tsc --noEmit", "error", "build"],
  ["npx eslint .", "error", "lint"],
  ["ls digit", "No such file", undefined],
])("%s: %s", (command, error, label) => {
  expect(troubleOf(command, error)?.label).toBe(label);
});

test.each([
  ["Exit code 1\n\n> shop@2.1.0 test\n> vitest run\n\n RUN  v4.1\n FAIL total.test.ts", "FAIL total.test.ts"],
  ["hint: Updates were rejected\nerror: failed to push some refs", "error: failed to push some refs"],
  ["Exit code 2\nsomething odd", "something odd"],
  ["Exit code 137", "Exit code 137"],
  ["", undefined],
])("%j says why: %s", (error, line) => {
  expect(whyFailed(error)).toBe(line);
});

test("no login is kept with a failed command, wherever its text is cut", () => {
  const address = "https://ann:s3cr@t@example.com/x.git";
  const trouble = troubleOf(`git push ${address}\nls`, `${"a".repeat(50)} ${address} ${"b".repeat(580)}`);
  expect(trouble?.command).toBe("git push https://example.com/x.git");
  expect(trouble?.error).toHaveLength(600);
  expect(trouble?.error).not.toMatch(/s3cr|@/);
});
