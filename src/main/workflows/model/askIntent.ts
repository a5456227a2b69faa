// A model's look at a plan before the person reads it: does it leave open what only the person can decide?
import type { ChatItem } from "../../../shared/chat";
import { isRecord } from "../../../shared/clean";
import { OFFICE_MARK } from "../../../shared/mail";
import { clipped } from "../../../shared/words";
import type { PlanQuestion, PlanReadback } from "../../../shared/workflows/events";

const REQUEST_MAX = 4_000;
const GAPS_MAX = 3;
const QUESTION_MAX = 300;
const OPTIONS_MAX = 4;
const OPTION_MAX = 120;

const INSTRUCTION = `A person asked a coding agent for something, and the agent wrote down how it understood the request: the plan below.
Does the plan leave open anything that the person must decide before code is written?

- Most requests are clear. An empty list is the usual answer.
- A gap counts only when two competent engineers could build visibly different things from this request and plan, and the difference counts for the person (what the product does, what data is stored or lost, what it costs), not only for the code.
- A request that names the exact file, value or behaviour is clear.
- Never ask about error handling, edge cases, tests, naming, logging, style, how to check the work, or anything an engineer would decide alone.
- Never repeat what the plan already says or asks.
- At most three gaps, each one question that the person can answer with one of two to four short choices.

Reply with JSON only: {"gaps": [{"question": "one sentence", "options": ["a choice", "another choice"]}]}. Usually that is {"gaps": []}.`;

/** A list in a question to a model. */
export const bullets = (items: readonly string[]): string =>
  (items.length > 0 ? items : ["none"]).map((item) => `- ${item}`).join("\n");

export function intentPrompt(request: string, plan: PlanReadback): string {
  const cut = request.length > REQUEST_MAX;
  return [
    INSTRUCTION,
    `## Request${cut ? " (the start of the request was cut)" : ""}\n${request.slice(-REQUEST_MAX)}`,
    `## Goal\n${plan.goal}`,
    `## Assumptions\n${bullets(plan.assumptions.map(({ kind, text }) => `[${kind}] ${text}`))}`,
    `## Out of scope\n${bullets(plan.outOfScope)}`,
    `## Open questions already asked\n${bullets(plan.questions.map(({ text }) => text))}`,
  ].join("\n\n");
}

/** The questions in a model's reply; undefined when it holds no list of them. */
export function parseIntent(reply: string): PlanQuestion[] | undefined {
  const gaps = jsonIn(reply)?.gaps;
  return Array.isArray(gaps) ? gaps.flatMap((raw) => gap(raw) ?? []).slice(0, GAPS_MAX) : undefined;
}

function gap(raw: unknown): PlanQuestion | undefined {
  const isSaid = (text: unknown): text is string => typeof text === "string" && text.trim() !== "";
  if (!isRecord(raw) || !isSaid(raw.question)) return undefined;
  const options = Array.isArray(raw.options) ? raw.options.filter(isSaid) : [];
  return {
    text: clipped(raw.question.trim(), QUESTION_MAX),
    options: options.slice(0, OPTIONS_MAX).map((option) => clipped(option.trim(), OPTION_MAX)),
    source: "check",
  };
}

/** The first JSON object in a model's reply, whatever it says around it. */
export function jsonIn(reply: string): Record<string, unknown> | undefined {
  const end = reply.lastIndexOf("}") + 1;
  for (let at = reply.indexOf("{"); at >= 0 && at < end; at = reply.indexOf("{", at + 1)) {
    try {
      const value: unknown = JSON.parse(reply.slice(at, end));
      if (isRecord(value)) return value;
    } catch {
      // It begins further on.
    }
  }
  return undefined;
}

/** The person's request in their own words: the last three things they said. */
export const requestOf = (items: readonly ChatItem[]): string =>
  items
    .flatMap((item) => (item.kind === "user" && !item.text.startsWith(OFFICE_MARK.trim()) ? item.text.trim() : []))
    .filter(Boolean)
    .slice(-3)
    .join("\n\n");
