/*
 * Runs firstStoppedMessage over short conversations and checks the id of the first message that a
 * stop or rewind took out. An answer or a later repeat behind the stopped texts gives no id, notes
 * that go along don't count, and a rewind item decides by itself where the cut begins.
 */
import { expect, test } from "vitest";
import type { ChatItem } from "../../../shared/chat";
import { steadyNow } from "../../base/clock";
import { firstStoppedMessage } from "./lastStop";

const at = Date.now() - 5_000;
const user = (id: string, text: string, later = 0): ChatItem => ({ kind: "user", id, text, at: at + later });
const answer: ChatItem = { kind: "assistant", id: "answer", text: "Done.", at };
const told: ChatItem = { kind: "told", id: "told", at };
const hook: ChatItem = { kind: "note", id: "hook", at, text: "UserPromptSubmit hook: On main", event: "hook" };
/**
 * The stop has a steady time and the items wall-clock times. They lie 3 and 5 seconds back, so the
 * item sent 4 seconds later lies 1 second back, after the stop.
 */
const stopped = { texts: ["fix it", "and that"], at: steadyNow() - 3_000 };
test.each<[string, ChatItem[], object, string | undefined]>([
  ["what was stopped", [user("1", "fix it"), answer, user("2", "fix it"), user("3", "and\nthat")], stopped, "2"],
  ["what was stopped, with what hooks told about it", [answer, user("1", "fix it"), told, hook], stopped, "1"],
  ["nothing that was answered", [user("1", "fix it"), answer], stopped, undefined],
  ["nothing that was said again since", [answer, user("1", "fix it"), user("2", "fix it", 4_000)], stopped, undefined],
  ["nothing that was said before it", [answer, user("1", "go on"), user("2", "fix it")], stopped, "2"],
  ["all behind a rewind", [user("1", "go on"), answer, user("2", "fix it"), answer], { ...stopped, item: "1" }, "1"],
  ["nothing of what follows a rewind", [user("3", "go on"), answer], { ...stopped, item: "1" }, undefined],
])("taken out is %s", (_what, items, wentBack, first) => {
  expect(firstStoppedMessage(items, wentBack as typeof stopped)).toBe(first);
});
