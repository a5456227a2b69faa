/*
 * Checks case by case whom a message is said to go to, and which tag, tone and route follow from
 * its result. The cases share one known subagent, and each names just the fields that it is about.
 */
import { expect, test } from "vitest";
import type { SubagentInfo } from "../../../../shared/chat";
import { sendMessageCard } from "./sendMessage";

const infos = [{ agentId: "a1b2c3d4e5f6a7b8", type: "Explore", description: "Look" } as SubagentInfo];
const said = (answer: object | string, isError = false) => ({
  text: typeof answer === "string" ? answer : JSON.stringify(answer),
  isError,
});

// Eight characters of the known id find its subagent, five don't. Sixteen hex digits that match no
// record still read as a subagent's id, cut to seven.
test.each<[string, string, ReturnType<typeof said> | undefined, object]>([
  ["a beginning of its id", "a1b2c3d4", undefined, { label: "To subagent", name: "Explore · Look", tag: "Sending…" }],
  ["a short word", "a1b2c", said("ok"), { label: "To agent", name: "a1b2c", tag: "Delivered", route: "to “a1b2c”" }],
  ["an id that nobody knows", "0123456789abcdef", said({}), { label: "To subagent", name: "0123456" }],
  ["one that had finished", "a1b2c3d4", said({ resumedAgentId: "x" }), { tag: "Woke it up", tone: "go" }],
  ["a refusal in its answer", "ann", said({ success: false, error: "Gone" }), { tag: "Not delivered", route: "Gone" }],
  ["a failed call", "ann", said("No such agent", true), { tone: "bad", route: "No such agent" }],
])("a message to %s", (_name, to, result, expected) => {
  expect(sendMessageCard({ to, message: "hi" }, result, infos)).toMatchObject({ body: "hi", ...expected });
});
