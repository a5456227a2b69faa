/*
 * Sends the sentences that `texts` builds for an agent through `parseWorkflowMessage` and checks
 * the card that comes back. Writer and parser are thereby held to each other: rewording a sentence
 * in `texts` can break its card, and the table shows which. `told` puts the office's mark in front
 * and flattens the card into one line. The later tests cover fields that this line leaves out, and
 * the messages for a push, which are parsed without a mark added here.
 */
import { expect, test } from "vitest";
import { notWoken, OFFICE_MARK, unreadMail } from "../mail";
import type { NextStep } from "./steps";
import * as texts from "./texts";
import { remoteHint } from "./typedReply";
import { isOffices, parseWorkflowMessage } from "./workflowMessage";

/**
 * The full stop and line break in the brief are there to show that it doesn't spill into the
 * card's other fields.
 */
const next: NextStep = { id: "ship", name: "Ship it", optional: true, start: true, brief: "Push.\nThen rest." };
/**
 * A line break and a full stop in the middle: a parser that stopped at either would cut the note
 * short.
 */
const note = "mind the\nhinges. Really";
const answers = [{ question: "Which colour?", answer: "Red" }];
const gate = { label: "the step", code: "k3x", replies: [{ verb: "skip", usage: "skip CODE", does: "skip it" }] };
/**
 * `remoteHint` doesn't call `apply`, so a stub will do. Appended to a message, the hint has to
 * leave the card as it would be without it.
 */
const hint = remoteHint([{ ...gate, apply: () => "" }]);

/** "tone icon | title | sub | note", of what the office types. */
function told(text: string): string {
  const card = parseWorkflowMessage(OFFICE_MARK + text);
  if (!card) return "none";
  // The card keeps the whole message, mark and any hint included, whatever its title and sub leave
  // out.
  expect(card.told).toBe(OFFICE_MARK + text);
  // A missing sub or note prints as nothing, so a row that ends in a bare bar has no note.
  return [`${card.tone} ${card.icon}`, card.title, card.sub ?? "", card.note ?? ""].join(" | ");
}

// A plan reply carries the person's words in the sub alone, most step replies in both sub and
// note, and a started step in the note alone. A full stop that ends the sub is dropped: "fix the
// tests." gives "fix the tests". Rows that expect "none" carry the mark and still get no card,
// such as mail from bob that quotes an office sentence.
test.each([
  [texts.planReply("approved"), "ok tick | Plan approved |  | "],
  [
    texts.planReply("approved", { note, answers }),
    `ok tick | Plan approved | ${note}\nTheir answers:\n- Which colour? Red | `,
  ],
  [
    texts.planReply("changes", { note, answers }),
    `back back | Plan sent back | ${note}\nTheir answers:\n- Which colour? Red | `,
  ],
  [texts.planReply("changes"), "back back | Plan sent back |  | "],
  [texts.planReply("approved", { note, toRun: "Build it. Now" }), `ok tick | Plan approved | ${note} | `],
  [texts.planReply("released"), "skip skip | Hold lifted |  | "],
  [texts.planReply("released", { note }), `skip skip | Hold lifted | ${note} | `],
  [texts.heldAnswer(true, "merge"), "ok push | Hold lifted | merge again | "],
  [texts.heldAnswer(false, "pr"), "skip skip | Not yet | the push stays held | "],
  [texts.FOLLOWED + hint, "go run | On your phone | what waits can be answered there | "],
  [texts.stepStarted("Build"), "go run | Run | Build | "],
  [texts.stepStarted("Build", note), `go run | Run | Build | ${note}`],
  [texts.stepClosed("Build"), "ok tick | Build | marked done by you | "],
  [texts.skippedByPerson(["Build"], next), "skip skip | Skipped Build |  | "],
  [
    texts.skippedByPerson(["A", "B", "C"], { ...next, start: false }, note),
    `skip skip | Skipped A, B and C | ${note} | ${note}`,
  ],
  [texts.stepSkippedOnward("Build", undefined, note), `skip skip | Skipped Build | ${note} | ${note}`],
  [texts.stepRefusedLater("Build"), "skip skip | Ask again later | Build | "],
  [texts.runDropped('Say "hi"', note), `no cross | Dropped this run | Say "hi" | ${note}`],
  [texts.stepDeclined("Build", note), `no cross | Refused Build | ${note} | ${note}`],
  [texts.stepDeclined("Build", note) + hint, `no cross | Refused Build | ${note} | ${note}`],
  [texts.stepReply("Build", "approved"), "ok tick | Build approved |  | "],
  [texts.stepReply("Build", "approved", "", "work", next), "ok tick | Build approved |  | "],
  [texts.stepReply("Build", "approved", note, "work", next), `ok tick | Build approved | ${note} | ${note}`],
  [texts.stepReply("Build", "approved", note), `ok tick | Build approved | ${note} | ${note}`],
  [texts.stepReply("Build", "changes", "fix the tests"), "back back | Build sent back | fix the tests | "],
  [texts.stepReply("Build", "changes", "fix the tests", "pr"), "back back | Build sent back | fix the tests | "],
  [texts.stepReply("Build", "changes", "fix the tests.", "audit"), "back back | Build sent back | fix the tests | "],
  [texts.stepReply("Build", "changes"), "back back | Build sent back |  | "],
  [texts.stepsSkipped(["A", "B"], "Nothing changed"), "skip skip | Skipped A and B | Nothing changed | "],
  [texts.stepsSkipped(["A"], "", next, note), `skip skip | Skipped A | ${note} | ${note}`],
  [texts.runEnded("Door"), "no cross | Ended this run | Door | "],
  [texts.stepsKept(["A", "B"]), "back back | Kept A and B |  | "],
  [texts.stepAskedAgain("Build"), "go run | Asked again | Build | "],
  [unreadMail("bob"), "no cross | Message not read | to bob | "],
  [notWoken, "no cross | Not woken | its program was started again | "],
  ['The person did not approve your step "Build" yet.', "skip skip | Not now: Build |  | "],
  [texts.checkSkipped("Tests"), "skip skip | Skipped Tests |  | "],
  [texts.stepStarted('the "big" one'), "none"],
  [texts.checkGaveUp({ name: "Tests", tries: 3 }), "none"],
  ["Message from bob: The person pressed Run", "none"],
])("%s", (text, expected) => {
  expect(told(text)).toBe(expected);
  // The same words without the mark are no office message, so a person who types them gets no
  // card.
  expect(parseWorkflowMessage(text)).toBeUndefined();
});

test("a step that the person marked done names the next one", () => {
  const card = (step: NextStep) => parseWorkflowMessage(OFFICE_MARK + texts.stepClosed("Build", step));
  expect(card(next)).toMatchObject({ next: "Ship it", nextWaits: true });
  // `nextWaits` follows the next step's `start`, and is absent rather than false when that step
  // doesn't wait for a Run.
  expect(card({ ...next, start: false })?.nextWaits).toBeUndefined();
});

test("the go-ahead for a push stands there as if the person had typed it", () => {
  const go = texts.prGo("qm/ann", "0123456789abcdef", false);
  // The commit is cut to seven characters in the sub, while `told` keeps the message whole.
  expect(parseWorkflowMessage(go)).toMatchObject({ title: "Push approved", sub: "qm/ann at 0123456", told: go });
  // The last argument of `prGo` picks the title: true for a passed audit, false for a person's
  // approval.
  expect(parseWorkflowMessage(texts.prGo("qm/ann", "0123456789", true))?.title).toBe("Audit passed");
  const empty = { title: "Push approved", sub: "nothing is committed yet", note };
  // Without a branch name the card has to come out the same.
  for (const branch of ["qm/ann", ""]) expect(parseWorkflowMessage(texts.prEmpty(branch, note))).toMatchObject(empty);
  // Four characters are too few to be read as a commit, so there is no card; the ten above are
  // enough.
  expect(parseWorkflowMessage(texts.prGo("qm/ann", "0123", true))).toBeUndefined();
  // The mark alone already counts as the office's, with no text behind it.
  expect([go, OFFICE_MARK, "Push it."].map(isOffices)).toEqual([true, true, false]);
});
