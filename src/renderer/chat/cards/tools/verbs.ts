// A call that wasn't made, or maybe wasn't, is told as what the agent wants, or wanted, to do.
import type { ToolRun } from "../../row";

/** What regular words don't give. */
const BASES: Readonly<Record<string, string>> = {
  ...{ Went: "go", Read: "read", Wrote: "write", Ran: "run", Took: "take", Chose: "choose", Found: "find", Set: "set" },
  ...{ Typed: "type", Resized: "resize", Changed: "change", Closed: "close", Updated: "update", Browsed: "browse" },
  ...{ Dragged: "drag", Got: "get", Applied: "apply", Tried: "try", Delegated: "delegate", Noted: "note" },
  ...{ Skipped: "skip", Began: "begin", Sent: "send", Proposed: "propose", Done: "finish" },
};

export type Unmade = "asks" | "denied" | "unfinished";

/** Whether a call waits for the person's word, was denied, or was cut off by its program's end. */
export function unmade({ asks, result, lost }: ToolRun): Unmade | undefined {
  if (asks) return "asks";
  if (result?.denied) return "denied";
  return (result ? result.cutOff === "ended" : lost) ? "unfinished" : undefined;
}

/** "Wrote" of a call that waits for the person's word: "Wants to write". */
export function toldAs(done: string, how: Unmade | undefined): string {
  if (!how) return done;
  const [verb = "", ...rest] = done.split(" ");
  const base = BASES[verb] ?? verb.toLowerCase().replace(/ed$/, "");
  return [how === "asks" ? "Wants to" : "Wanted to", base, ...rest].join(" ");
}
