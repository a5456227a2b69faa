// The decisions that wait for the person, as a message can make them: how each is named and asked for, and what the words mean.
// What comes of an answer stands in `personAnswers.ts`, for the window's cards as well: the first one from either place counts.

import { Refusal } from "../../shared/refusal";
import { alongWith } from "../../shared/workflows/along";
import { isLanding } from "../../shared/workflows/definition";
import type { PlanAnswer, PlanQuestion, PlanReadback } from "../../shared/workflows/events";
import { heldBy } from "../../shared/workflows/landing";
import { auditSetAside, pendingPlans } from "../../shared/workflows/questions";
import { latestRound, type Run } from "../../shared/workflows/run";
import { FOLLOWED } from "../../shared/workflows/texts";
import {
  answeredCode,
  codeOf,
  OVERTAKEN,
  parseAnswers,
  type ReplyGate,
  remoteHint,
  resolveReply,
  type TypedReply,
  touches,
  UNPROVEN,
} from "../../shared/workflows/typedReply";
import type { PromptOrigin } from "../providers/provider";
import { stepOf } from "./core";
import type { Kept } from "./inRecords";
import type { Parts } from "./parts";
import type { PersonAnswers } from "./personAnswers";

interface ReplyGatesDeps extends Pick<Parts, "workflows" | "held"> {
  answers: PersonAnswers;
  /** The person follows the agent from elsewhere. */
  isRemote(agentId: string): boolean;
  /** Attaches the agent's new commits to its tasks. */
  attachCommits(agentId: string): Promise<void>;
  /** The codes by which each agent's person was asked: their answer may come when they stand for nothing any more. */
  codes: Kept<string[]>;
}

/** So many are known for as long as somebody may still answer them. */
const CODES = 30;

export function createReplyGates({ workflows, held, answers, isRemote, attachCommits, codes }: ReplyGatesDeps) {
  const gate = (key: string, rest: Omit<ReplyGate, "code">): ReplyGate => ({ code: codeOf(key), ...rest });

  const planGates = (agentId: string): ReplyGate[] =>
    pendingPlans(workflows.core.mine(agentId)).map(({ run, round }) => {
      const { readback, submittedAt } = round.plan!;
      return gate(`plan:${run.id}:${submittedAt}`, {
        label: "the plan",
        replies: [
          { verb: "approve", usage: "approve CODE", does: "approve the plan" },
          {
            verb: "approve",
            usage: "approve CODE 1=2, 2=words",
            does: "approve it and answer its questions by option number or in words",
          },
          { verb: "changes", usage: "changes CODE: what to change", does: "send it back" },
          { verb: "release", usage: "release CODE", does: "let the agent go on without a decision" },
        ],
        apply({ verb, rest }) {
          if (verb === "release") return answers.decidePlan(run.id, "released", { submittedAt });
          if (verb === "changes") return answers.decidePlan(run.id, "changes", { note: needed(rest), submittedAt });
          return answers.decidePlan(run.id, "approved", { answers: answersTo(readback, rest), submittedAt });
        },
      });
    });

  function stepGate(agentId: string, run: Run, at: number): ReplyGate | undefined {
    const waiting = workflows.decisions.waitingStep(agentId, run);
    if (!waiting) return undefined;
    const { run: runId, step, name, toRun } = waiting;
    const round = latestRound(run);
    const { kind, optional } = stepOf(run.workflow, step)!;
    const landing = isLanding(kind);
    // What goes out is what the person was told of: a commit makes it another decision.
    const along = alongWith(run, kind, workflows.core.mine(agentId), workflows.core.ctx);
    const upTo = landing ? `:${along.read}` : "";
    return gate(`step:${runId}:${step}:${round.steps.length}${upTo}`, {
      label: `the step "${name}"${at > 0 ? ` of "${run.title}"` : ""}, ${toRun ? "which waits for your Run" : "waiting for approval"}`,
      replies: [
        {
          verb: "approve",
          usage: "approve CODE",
          does: toRun
            ? "Run it now"
            : landing
              ? `let it be pushed${along.said && `. ${along.said.slice(0, -1)}`}`
              : "approve the work",
        },
        toRun
          ? { verb: "changes", usage: "changes CODE: why not", does: "not now, with your reason" }
          : { verb: "changes", usage: "changes CODE: what to change", does: "send the work back" },
      ],
      apply({ verb, rest }) {
        if (verb === "approve") {
          return toRun ? answers.run(runId, step, rest) : answers.verdict(runId, step, "approved", rest);
        }
        const why = needed(rest);
        if (!toRun) return answers.verdict(runId, step, "changes", why);
        return optional ? answers.skip(runId, step, why) : answers.refuse(runId, step, why);
      },
    });
  }

  function auditGate(agentId: string): ReplyGate | undefined {
    const run = workflows.core.mine(agentId)[0];
    const audit = run?.audit;
    if (!run || audit?.state !== "done" || auditSetAside(run)) return undefined;
    const { head, findings } = audit;
    const unseen = findings.flatMap(({ seen }, at) => (seen ? [] : at));
    if (unseen.length === 0) return undefined;
    const decide = ({ verb, rest }: TypedReply): string => {
      if (verb === "aside") {
        workflows.audits.asideAudit(agentId, head);
        return "The person set the audit aside: its findings no longer hold the merge.";
      }
      const which = rest ? numbersIn(rest, findings.length) : unseen;
      if (verb === "plan") {
        workflows.audits.addToPlan(agentId, head, which);
        return "The person added those findings to the plan.";
      }
      workflows.audits.seen(agentId, head, which);
      return "The person marked the audit findings as seen.";
    };
    return gate(`audit:${run.id}:${head}`, {
      label: "the audit findings",
      replies: [
        { verb: "seen", usage: "seen CODE", does: "mark them seen, or `seen CODE 1,3` for some" },
        { verb: "plan", usage: "plan CODE 2", does: "add an out-of-scope finding to the plan" },
        { verb: "aside", usage: "aside CODE", does: "set the audit aside so it no longer holds the merge" },
      ],
      apply: (reply) => answers.findings(agentId, () => decide(reply)),
    });
  }

  function pushGate(agentId: string): ReplyGate | undefined {
    const entry = held.of(agentId);
    if (!entry || entry.declined) return undefined;
    const by = heldBy(entry);
    const what = by === "pr" ? "push" : "merge";
    return gate(`${what}:${agentId}:${entry.head}`, {
      label: `the held ${what}`,
      replies: [
        { verb: "allow", usage: "allow CODE", does: `${what} although it was held` },
        { verb: "decline", usage: "decline CODE", does: `not yet: do not ${what}` },
      ],
      apply: ({ verb }) => answers.landing(agentId, verb === "allow")!,
    });
  }

  function skipGate(agentId: string): ReplyGate | undefined {
    const asked = workflows.decisions.skipAsked(agentId);
    if (!asked) return undefined;
    const { run, names, why } = asked;
    return gate(`skip:${run}:${names.join(",")}`, {
      label: "the request to skip steps",
      replies: [
        { verb: "skip", usage: "skip CODE", does: `skip ${names.join(", ")}: ${why}` },
        { verb: "keep", usage: "keep CODE", does: "keep them in the workflow" },
      ],
      apply: ({ verb, rest }) => answers.skipping(run, verb === "skip", rest),
    });
  }

  function refusedGate(agentId: string): ReplyGate | undefined {
    const refused = workflows.decisions.refusedFor(agentId);
    if (!refused) return undefined;
    const { run, id, name, skippable, rest: left } = refused;
    const toGo = left.length > 0 ? ` (still to go: ${left.join(", ")})` : "";
    return gate(`refused:${run}:${id}`, {
      label: `the refused step "${name}"`,
      replies: [
        ...(skippable ? [{ verb: "skip", usage: "skip CODE", does: `skip it and go on${toGo}` }] : []),
        { verb: "later", usage: "later CODE", does: "ask again later; it stays refused" },
        { verb: "stop", usage: "stop CODE", does: "stop the run here" },
      ],
      apply({ verb, rest }) {
        if (verb === "skip") return answers.skipRefused(run, id, rest);
        if (verb === "later") return answers.later(run, id, rest);
        return answers.end(run, "The person stopped the run after refusing a step.", rest);
      },
    });
  }

  const gatesFor = (agentId: string): ReplyGate[] => [
    ...planGates(agentId),
    ...workflows.core.mine(agentId).flatMap((run, at) => stepGate(agentId, run, at) ?? []),
    ...[auditGate, pushGate, skipGate, refusedGate].flatMap((gateOf) => gateOf(agentId) ?? []),
  ];

  /** The message answers what the agent was last told to ask for, though something else may wait by now. */
  const isOvertaken = (agentId: string, prompt: string): boolean =>
    codes.get(agentId)?.includes(answeredCode(prompt) ?? "") === true;

  /** The message decides something that waits for this agent's person, or names it. */
  const touched = (agentId: string, prompt: string): boolean =>
    isRemote(agentId) && (touches(gatesFor(agentId), prompt) || isOvertaken(agentId, prompt));

  /** Has the agent tell its person what waits, and how to answer. */
  function ask(agentId: string): string {
    const gates = gatesFor(agentId);
    const known = codes.get(agentId) ?? [];
    const others = gates.flatMap(({ code }) => (known.includes(code) ? [] : code));
    if (others.length > 0) codes.set(agentId, [...known, ...others].slice(-CODES));
    return remoteHint(gates);
  }

  /** Does what the message decides; gives what the agent is told of it, and of what still waits. */
  function reply(agentId: string, prompt: string): string | undefined {
    const told = isRemote(agentId) ? resolveReply(gatesFor(agentId), prompt) : undefined;
    return told && told + ask(agentId);
  }

  /** How the person can answer from elsewhere what waits for them; empty for an agent that they sit in front of. */
  const hint = (agentId: string): string => (isRemote(agentId) ? ask(agentId) : "");

  return {
    gatesFor,
    touches: touched,
    reply,
    hint,
    /** A message has reached the agent's program; gives what is added to it when it was an answer. */
    async decided(agentId: string, prompt: string, { fromProgram }: PromptOrigin): Promise<string | undefined> {
      if (!touched(agentId, prompt)) return undefined;
      if (!(await fromProgram())) return `${UNPROVEN}\n`;
      // An approval lets out what was committed by then: only what the person was told of.
      await attachCommits(agentId);
      return `${reply(agentId, prompt) ?? OVERTAKEN + hint(agentId)}\n`;
    },
    /** The person goes on from a phone; gives what the agent is told when something waits for them. */
    async followed(agentId: string): Promise<string | undefined> {
      await attachCommits(agentId);
      const waits = hint(agentId);
      return waits && FOLLOWED + waits;
    },
  };
}

function needed(rest: string): string {
  if (!rest) throw new Refusal("It needs what to change after the colon.");
  return rest;
}

/** The answers to all questions of a plan, in their order. */
function answersTo({ questions }: PlanReadback, rest: string): PlanAnswer[] {
  const given = parseAnswers(rest);
  if (!given) throw new Refusal("The answers must look like `1=2, 2=words`.");
  const answers = new Map<PlanQuestion, string>();
  for (const { question: n, answer } of given) {
    const question = questions[n - 1];
    if (!question) throw new Refusal(`There is no question ${n}.`);
    const option = /^\d+$/.test(answer) ? question.options[Number(answer) - 1] : undefined;
    answers.set(question, option ?? answer);
  }
  const open = questions.filter((question) => !answers.has(question)).map(({ text }) => `"${text}"`);
  if (open.length > 0) {
    throw new Refusal(
      `${open.length === 1 ? "1 question is" : `${open.length} questions are`} still open: ${open.join(", ")}.`,
    );
  }
  return questions.map((question) => ({ question: question.text, answer: answers.get(question)! }));
}

/** The places of the findings that are named by their numbers. */
function numbersIn(text: string, findings: number): number[] {
  const numbers = text
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(Number);
  if (numbers.length === 0 || !numbers.every((n) => Number.isInteger(n) && n >= 1 && n <= findings)) {
    throw new Refusal("The numbers must be findings of the audit, like `1,3`.");
  }
  return numbers.map((n) => n - 1);
}
