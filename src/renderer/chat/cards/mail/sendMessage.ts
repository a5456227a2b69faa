// A message that an agent sends with its program's own tool, in words.

import type { SubagentInfo } from "../../../../shared/chat";
import { recordIn } from "../../../../shared/clean";
import { addressee } from "../../../state/subagents";
import type { ToolRun } from "../../row";
import { textOf } from "../tools/readCall";

/**
 * Characters shown of an id: `a1b2c3d4e5f6a7b8` reads `a1b2c3d`.
 */
const SHORT = 7;
/**
 * Longest reason shown for a failure, in characters; the rest is cut without a mark.
 */
const ROUTE = 120;

interface SendMessageView {
  label: "To subagent" | "To agent";
  name: string;
  summary: string;
  body: string;
  tag: string;
  tone: "wait" | "bad" | "go" | "ok";
  /** A line under the message: what became of it. */
  route: string;
}

/**
 * Settles the addressee first, then the outcome: no result yet, refused, woken up, or else
 * delivered. The order matters, since delivered is what remains when nothing else fits.
 */
export function sendMessageCard(
  input: ToolRun["input"],
  result: ToolRun["result"],
  infos: readonly SubagentInfo[],
): SendMessageView {
  const to = textOf(input, "to");
  const found = to ? addressee(to, infos) : undefined;
  // A long hex address counts as a subagent's even if no record matches, so it is shown shortened
  // and not as an agent's name.
  const isSubagent = found !== undefined || /^[0-9a-f]{12,}$/i.test(to);
  const short = (found?.agentId ?? to).slice(0, SHORT);
  const about = {
    label: isSubagent ? ("To subagent" as const) : ("To agent" as const),
    name: found ? `${found.type} · ${found.description}` : isSubagent ? short : to,
    summary: textOf(input, "summary"),
    body: textOf(input, "message"),
  };
  if (!result) return { ...about, tag: "Sending…", tone: "wait", route: isSubagent ? short : "" };
  // The answer may be plain text such as "ok", which has none of the fields asked for below and so
  // ends as delivered.
  const answer = recordIn(result.text);
  if (result.isError || answer.success === false) {
    // The raw text is the last resort, and just for a result marked as an error. A refusal by
    // `success: false` without a reason leaves the route empty.
    const why = textOf(answer, "error") || textOf(answer, "message") || (result.isError ? result.text : "");
    return { ...about, tag: "Not delivered", tone: "bad", route: why.slice(0, ROUTE) };
  }
  if (answer.resumedAgentId) {
    return { ...about, tag: "Woke it up", tone: "go", route: `${short} · it had finished and is working again` };
  }
  return {
    ...about,
    tag: "Delivered",
    tone: "ok",
    route: isSubagent ? `${short} · it reads it at its next step` : `to “${to}”`,
  };
}
