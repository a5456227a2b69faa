// What workflows add to a task, for who chooses how much care it gets. Estimates; the audit and the intent check were
// measured on haiku.
import { counted } from "../../../shared/words";
import type { PlanCheck } from "../../../shared/workflows/events";
import { type CareDial, DIALS } from "../../../shared/workflows/prefs";
import { callSpend } from "./runStats";

interface CostPart {
  label: string;
  detail: string;
  tokens: number;
  /** "agent": it lands in the agent's own context; "separate": it is a call of its own. */
  where: "agent" | "separate";
  dollars?: number;
}

const STEPS = 5;
const BRIEF = 150;
const READBACK = 250;
const AUDIT = { tokens: 4000, dollars: 0.0004 };
const INTENT = { tokens: 4000, dollars: 0.0002 };

export const dialName = (dial: CareDial): string => dial[0]!.toUpperCase() + dial.slice(1);

export function workflowCost(dial: CareDial): { context: number; calls: number; parts: CostPart[] } {
  const parts: CostPart[] = [
    {
      label: "Step briefs",
      detail: `${STEPS} steps of about ${BRIEF} tokens`,
      tokens: STEPS * BRIEF,
      where: "agent",
    },
  ];
  if (dial !== "economy") {
    parts.push(
      {
        label: "Plan read-back",
        detail: `a block of about ${READBACK} tokens at the top of the plan`,
        tokens: READBACK,
        where: "agent",
      },
      {
        label: "Merge audit",
        detail: "a separate model reads the finished branch against the plan",
        tokens: AUDIT.tokens,
        where: "separate",
        // A larger model does it at max; nobody measured that.
        ...(dial === "balanced" && { dollars: AUDIT.dollars }),
      },
    );
  }
  if (dial === "max") {
    parts.push({
      label: "Intent check",
      detail: "a second, smaller model reads the plan against your request",
      ...INTENT,
      where: "separate",
    });
  }
  const sum = (where: CostPart["where"]) =>
    parts.reduce((tokens, part) => tokens + (part.where === where ? part.tokens : 0), 0);
  return { context: sum("agent"), calls: sum("separate"), parts };
}

/** What a level adds to the one below it. */
export function dialSummary(dial: CareDial): string {
  const before = DIALS[DIALS.indexOf(dial) - 1];
  if (!before) return "step briefs only";
  const known = workflowCost(before).parts.map(({ label }) => label);
  const added = workflowCost(dial).parts.filter(({ label }) => !known.includes(label));
  return `+ ${added.map(({ label }) => label.toLowerCase()).join(", ")}`;
}

export function dialDoes(dial: CareDial): string {
  switch (dial) {
    case "economy":
      return "A plan only when the task is more than one sentence. No audit, no intent check.";
    case "balanced":
      return "A plan every time. A small model (haiku) audits the branch against it.";
    default:
      return "A plan every time, audited by a larger model (sonnet), and a second model checks the plan against your request.";
  }
}

/** What the intent check did with a plan; undefined when none was made. */
export function checkText(check: PlanCheck | undefined): string | undefined {
  if (!check) return undefined;
  if ("failed" in check) {
    return `The intent check failed: ${check.failed.replace(/\.$/, "")}. This is the plan as the agent wrote it.`;
  }
  const { added, model } = check;
  const did = added > 0 ? `added ${counted(added, "question")}` : "found nothing to add";
  return `The intent check ${did}${model ? ` · ${model}` : ""}${callSpend(check)}`;
}
