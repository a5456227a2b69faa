import { expect, test } from "vitest";
import { readFailure } from "./denial";

const ORDERS =
  "The user doesn't want to proceed with this tool use. The tool use was rejected (eg. if it was a file edit, the new_string was NOT written to the file).";
const STOP = `${ORDERS} STOP what you are doing and wait for the user to tell you how to proceed.`;
const byPerson = (words = "") => ({ byPerson: true, words });

test.each([
  ["Esc", { toolDenialKind: "user-rejected" }, STOP, "You said no.", byPerson()],
  ["an earlier version", {}, STOP, "You said no.", byPerson()],
  [
    "words",
    { toolDenialKind: "user-rejected", userFeedback: "shorter\nplease" },
    `${ORDERS} To tell you how to proceed, the user said:\nshorter\nplease`,
    "You said no: shorter\nplease",
    byPerson("shorter\nplease"),
  ],
  ["the app's card", { toolDenialKind: "permission-rule" }, "Permission denied by hook", "You said no.", byPerson()],
  ["a gate", { toolDenialKind: "hook" }, "Hand in the plan first.", "Hand in the plan first.", { byPerson: false }],
  ["a rule, in an earlier version", {}, "Permission to use Write has been denied.", undefined, { byPerson: false }],
  [
    "a call that ran",
    { toolDenialKind: "user-rejected", toolCallEnded: "stopped_during_run" },
    STOP,
    "You stopped it.",
  ],
  [
    "a call that may have run when its program ended",
    { toolDenialKind: "interrupted", toolCallEnded: "end_unknown" },
    "[Tool call interrupted: the session ended before this call's result was recorded, so its outcome is unknown.]",
    "Its program ended meanwhile: this may be done or not.",
  ],
  ["a plain failure", {}, "Exit code 1\nnpm ERR! permission denied", undefined],
])("a call that came to nothing: %s", (_of, record, text, says = text, denied?: object) => {
  const read = readFailure(record, text);
  expect(read.text).toBe(says);
  if (denied) expect(read.denied).toMatchObject(denied);
  else expect(read.denied).toBeUndefined();
});
