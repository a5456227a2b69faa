/*
 * Checks which conversation items count as holding a message, and how queue entries without words
 * get them back.
 */
import { expect, test } from "vitest";
import type { ChatItem } from "../../../shared/chat";
import { conversationHas } from "./inConversation";
import { restoreQueuedWords } from "./undelivered";

const at = 5_000;
const said = { id: "1", at };
// Spacing in a person's text is ignored; a shell command must match whole, with its "!".
test.each<[string, ChatItem, boolean]>([
  ["look at it", { ...said, kind: "user", text: "first\nlook at\nit" }, true],
  ["look at it", { ...said, kind: "assistant", text: "look at it" }, false],
  ["!ls -a", { ...said, kind: "shell", command: "ls -a" }, true],
  ["!ls", { ...said, kind: "shell", command: "ls -a" }, false],
  ["!ls -a", { ...said, kind: "queue", op: "enqueue", text: "ls -a" }, true],
  ["ls -a", { ...said, kind: "shell", command: "ls -a" }, false],
  ["/compact only the plan", { ...said, kind: "command", name: "/compact", args: "only the plan" }, true],
])("whether %s stands in %j", (message, item, isThere) => {
  expect(conversationHas([item], message, at)).toBe(isThere);
  // Looked for from a minute later, the same item is too old.
  expect(conversationHas([item], message, at + 60_000)).toBe(false);
});

test("a running command is no message that waits without its words", () => {
  const items: ChatItem[] = [{ ...said, kind: "queue", op: "enqueue", text: "/tmp/one" }];
  // The command is skipped and the path is already in the items, so "two" and "three" fill the
  // empty entries in order.
  const told = ["/compact", "/tmp/one", "two", "three"];
  expect(restoreQueuedWords(["/tmp/one", "", ""], told, items)).toEqual(["/tmp/one", "two", "three"]);
});
