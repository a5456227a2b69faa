/*
 * Pins the exact sentences an agent is told when a message decides, misuses or merely names a
 * waiting gate. One list of stub gates goes through both `touches` and `resolveReply`, which have
 * to agree: a message touches a gate exactly when there is something to tell. The code, the hint
 * and the reading of numbered answers are tested on their own.
 */
import { expect, test } from "vitest";
import { codeOf, parseAnswers, type ReplyGate, remoteHint, resolveReply, touches } from "./typedReply";

const gate = (code: string, verbs: string[], apply: ReplyGate["apply"] = ({ rest }) => `Done${rest}.`): ReplyGate => ({
  label: `the ${verbs[0]}`,
  code,
  replies: verbs.map((verb) => ({ verb, usage: `${verb} CODE`, does: `${verb} it` })),
  apply,
});
const plan = gate("k3x", ["approve", "changes"]);
const push = gate("a1b", ["allow", "decline"], () => {
  // A throw is how a gate refuses; its message is set into the reply as it stands, so it brings
  // its own full stop.
  throw new Error("Not now.");
});
/**
 * The last gate shares k3x with `plan`. The lookup takes the first gate with a code, so "never"
 * turns up in no expected text.
 */
const gates = [plan, push, gate("k3x", ["approve"], () => "never")];

test("the code of a decision", () => {
  // "abc" hashes to 440920331, whose last three digits in base 36 are gaz.
  expect([codeOf("abc"), codeOf("push:fox:1")]).toEqual(["gaz", expect.stringMatching(/^[0-9a-z]{3}$/)]);
});

test.each([
  ["approve k3x", "The person replied `approve k3x`. Done."],
  [" APPROVE  K3X: with a\nnote ", "The person replied `APPROVE  K3X: with a\nnote`. Donewith a\nnote."],
  ["allow a1b", "The person replied `allow a1b`, but it was not applied: Not now. Tell them what is missing."],
  [
    "approve a1b",
    'The person replied `approve a1b`, but this decision does not take "approve". Tell them to reply `allow a1b` (allow it) or `decline a1b` (decline it).',
  ],
  [
    "please approve k3x",
    "The person's message names the waiting decision k3x, but it is not exactly a decision, so nothing was decided. Please tell the person to reply `approve k3x` (approve it) or `changes k3x` (changes it).",
  ],
  // Ordinary talk, a decision that was made elsewhere, a longer word, and the office's own note.
  ["approve it", undefined],
  ["approve zzz", undefined],
  ["approve k3xy", undefined],
  ["[Quillmoor] Message from owl: approve k3x", undefined],
])("%s", (prompt, told) => {
  expect(touches(gates, prompt)).toBe(told !== undefined);
  expect(resolveReply(gates, prompt)).toBe(told);
});

test("what waits is told with the words that decide it", () => {
  expect(remoteHint([])).toBe("");
  expect(remoteHint([plan, push])).toMatch(
    /^\n\nThis agent is under remote control.* For the approve: reply `approve k3x` \(approve it\) or .*\. For the allow: reply .*\.$/,
  );
});

test("answers to a plan's questions", () => {
  expect(parseAnswers(" 1 = 2, 2=dark blue ")).toEqual([
    { question: 1, answer: "2" },
    { question: 2, answer: "dark blue" },
  ]);
  // One unreadable part voids the whole answer, while blank text counts as no answers.
  expect([parseAnswers(" "), parseAnswers("1=2, blue"), parseAnswers("1=")]).toEqual([[], undefined, undefined]);
});
