/*
 * Runs prompts through `requestText`, which decides whether a message asks for work, and the
 * accepted ones through `requestTitle`, which names them. Approvals, plain git orders and messages
 * written by the app must give undefined. Mail and reminders are tested apart.
 */
import { expect, test } from "vitest";
import { answerText } from "../formAnswer";
import { formatDelivery } from "../mail";
import { prGo } from "../workflows/texts";
import { reminderLine, requestText, requestTitle } from "./requests";

/**
 * One copy has 81 characters before its final space, so the cut at 80 falls inside "disk" and the
 * title goes back to the space before it.
 */
const long = "deploy the new server to the test machine and tell me what it says about the disk ";

// "add to" doesn't count as further work after a git order, though "fix" does. A first sentence
// needs at least 12 characters before its end mark, so "Fix it." runs on to "Then more."
test.each([
  ["Ok, thanks!", undefined],
  ["yes do it", undefined],
  ["thank you, fix the login redirect", "fix the login redirect"],
  ["commit and push it", undefined],
  ["commit this, then fix the flaky login test", "commit this, then fix the flaky login test"],
  ["push it and add to the changelog", undefined],
  ["Fix it. Then more. and some words", "Fix it. Then more."],
  ["/compact everything we said so far", undefined],
  ["<task-notification>The build of the app ended</task-notification>", undefined],
  ["[Subagent hand-back] It ended and the report follows", undefined],
  ["[Quillmoor] Your plan was approved, so go on with it", undefined],
  [prGo("qm/fox", "740ca35f", false), undefined],
  [answerText("go", '{"action":{"name":"go","surfaceId":"a","sourceComponentId":"b"}}'), undefined],
  ["почини вход на сайте", "почини вход на сайте"],
  [`${long}${long}now`, `${long.slice(0, long.lastIndexOf(" disk"))}…`],
  [`> quoted words of somebody\n@"src/a b.ts" please mend this file`, "mend this file"],
])("%j asks for %j", (prompt, title) => {
  const request = requestText(prompt);
  expect(request && requestTitle(request.text)).toBe(title);
});

test("another agent's mail may ask for work, its replies don't", () => {
  const text = "please fix the login redirect";
  expect(requestText(formatDelivery("rue", text, true))).toEqual({ text, from: "rue" });
  expect(requestText(formatDelivery("rue", text, false))).toBeUndefined();
  expect(requestTitle("> only a quote")).toBe("Request");
});

test("what puts something off gets a reminder", () => {
  expect(reminderLine("Park this and look at the tests")).toContain("todo_add");
  // "translater" ends in "later", but only whole words count.
  expect(reminderLine("Use the translater module")).toBe("");
  expect(reminderLine("[Quillmoor] The person refused your step: ask for it again later.")).toBe("");
});
