/*
 * Holds the writers and readers of agent mail and broadcast reports to one format: texts from the
 * formatters go straight into the parsers, and the report's exact wording is pinned as well. A
 * change to one side alone breaks the round trip.
 */
import { expect, test } from "vitest";
import { formatBroadcast, formatBroadcastResult, formatDelivery, parseAgentMail, parseBroadcastResult } from "./mail";

test("mail is read back as it was written", () => {
  // The blank line inside is the same separator that stands before the tail, so only a cut at the
  // very end gives this body back whole.
  const body = "Look: here.\n\nAnd there.";
  for (const expectsReply of [true, false]) {
    expect(parseAgentMail(formatDelivery("ann", body, expectsReply))).toEqual({ from: "ann", body, expectsReply });
    for (const also of [[], ["bob", "cy"]]) {
      const read = parseAgentMail(formatBroadcast("ann", also, body, expectsReply));
      expect(read).toEqual({ from: "ann", body, expectsReply, broadcast: { also } });
    }
  }
});

test("only mail is mail, and only its own tail is cut", () => {
  for (const text of [
    "Message from ann: hi",
    "[Quillmoor] Note",
    " [Quillmoor] Message from ann: hi",
    "[Quillmoor] Message from a\nb: hi",
  ]) {
    expect(parseAgentMail(text), text).toBeNull();
  }
  // Only the first "from ann" changes, so the tail still names ann. It matches neither tail
  // expected for bob and stays in the body.
  const foreign = formatDelivery("ann", "hi", true).replace("from ann", "from bob");
  expect(parseAgentMail(foreign)).toMatchObject({
    from: "bob",
    expectsReply: false,
    body: expect.stringContaining('to="ann"'),
  });
});

test("the sender of a broadcast reads who got it", () => {
  const rows = [
    { name: "ann", status: "delivered" as const },
    { name: "bob", status: "queued" as const },
    { name: "cy", status: "asleep" as const, reason: "only the person can wake it" },
  ];
  expect(formatBroadcastResult("b1", rows)).toBe(
    "Broadcast to 3 agents (id b1):\nann: delivered\nbob: queued (busy: it gets this when its turn ends)\n" +
      "cy: asleep (only the person can wake it)\n\n" +
      "Replies arrive as messages from each agent as it finishes; there is nothing to wait for. " +
      "An agent marked asleep was not sent it: only the person can wake it, and you can send again once it is awake.",
  );
  // Ending on "for." proves that the sentence about sleeping agents is left out.
  expect(formatBroadcastResult("b2", rows.slice(0, 1))).toMatch(
    /^Broadcast to 1 agent \(id b2\):\n.*\n\nReplies.*for\.$/s,
  );
});

test("a broadcast's answer is read back, reasons and all", () => {
  // Eve's reason has its own parentheses: the reader must run to the line's last one.
  const rows = [
    { name: "ann", status: "delivered" as const, reason: "" },
    { name: "bob", status: "queued" as const, reason: "busy: it gets this when its turn ends" },
    { name: "eve", status: "limit" as const, reason: "6 messages in 10 minutes with you (see above)" },
  ];
  const text = formatBroadcastResult("b1", rows);
  expect(parseBroadcastResult(text)).toEqual({ id: "b1", rows });
  // An unknown status ends the reading, so eve's valid row after it is lost too.
  expect(parseBroadcastResult(text.replace("bob: queued", "bob: dropped"))?.rows).toEqual(rows.slice(0, 1));
  expect(parseBroadcastResult("Broadcast to all.")).toBeNull();
});
