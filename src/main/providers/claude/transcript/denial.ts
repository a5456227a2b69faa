// Reads in the conversation why a tool call wasn't made: there are fields for it, in earlier versions only words.
import type { CutOff, Denial } from "../../../../shared/chat";
import { type Json, textOf } from "../json";

/** The program's words to the model after the person said no. */
const ORDERS = /^The user doesn't want to proceed with this tool use\./;
const BY_PERSON = /^Permission denied by hook$/;
const SAID = /\bthe user said:\n([\s\S]+)$/;
const BY_RULE =
  /permission for this action was denied|denied by the claude code|auto mode classifier|requires approval|permission to use .* has been denied/i;

interface Failure {
  /** For the person to read. */
  text: string;
  denied?: Denial;
  cutOff?: CutOff;
}

/** Reads the result of a failed tool call. */
export function readFailure(record: Json, text: string): Failure {
  const ordered = ORDERS.test(text);
  // The tool ran already when the person stopped it.
  if (ordered && record.toolCallEnded === "stopped_during_run") return { text: "You stopped it.", cutOff: "stopped" };
  if (ordered || BY_PERSON.test(text)) {
    const words = (textOf(record.userFeedback) || SAID.exec(text)?.[1] || "").trim();
    return { text: words ? `You said no: ${words}` : "You said no.", denied: { byPerson: true, words } };
  }
  // The tool may have run. The text of the result is meant for the model.
  if (record.toolDenialKind === "interrupted")
    return { text: "Its program ended meanwhile: this may be done or not.", cutOff: "ended" };
  const denied = textOf(record.toolDenialKind) !== undefined || BY_RULE.test(text);
  return { text, ...(denied && { denied: { byPerson: false, words: text } }) };
}
