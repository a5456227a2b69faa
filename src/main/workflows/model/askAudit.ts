// A model's look at a branch: does the work match the plan that the person approved?
import { isRecord } from "../../../shared/clean";
import { clipped } from "../../../shared/words";
import type { AuditFinding, AuditFindingKind, PlanReadback } from "../../../shared/workflows/events";
import { bullets, jsonIn } from "./askIntent";

const FINDING_KINDS: readonly AuditFindingKind[] = ["out-of-scope", "goal-unmet", "guess-wrong"];
const TEXT_MAX = 300;
const FINDINGS_MAX = 10;
const FILES_MAX = 30;
const DIFF_MAX = 40_000;

const INSTRUCTION = `You review a code change against the plan that the person approved before it was built. Read the plan, then the diff.
Report only what the person would want to know before merging. It is one of three kinds:

- "out-of-scope": the diff does something that the plan lists as out of scope, or changes files that the goal does not need.
- "goal-unmet": the diff does not achieve the goal as it is written.
- "guess-wrong": what the diff does contradicts an assumption marked [guessed].

Do not comment on style, naming or anything that the plan does not cover. When the diff matches the plan, report nothing.
Report one finding for each cause, and name in its "files" every file where the same thing shows.

Reply with JSON only: {"findings": [{"kind": "out-of-scope", "files": ["path/of/a/file"], "text": "one or two sentences"}]}. "files" may be left out. {"findings": []} is a good answer.`;

export interface AuditQuestion {
  prompt: string;
  /** How much of the diff it shows. */
  files: number;
  lines: number;
  truncated: boolean;
}

/** `additions` is what the person took into the plan since; `focus` is what else they want looked at. */
export function auditPrompt(
  plan: PlanReadback,
  diff: string,
  {
    maxChars = DIFF_MAX,
    additions = [],
    focus = "",
  }: { maxChars?: number; additions?: readonly string[]; focus?: string } = {},
): AuditQuestion {
  const { text, shown, total } = wholeFiles(diff.trimEnd(), maxChars);
  const cut = ` (too big to send whole. Only the first ${shown} of ${total} files are shown)`;
  const sections = [
    INSTRUCTION,
    `## Goal\n${plan.goal}`,
    `## Assumptions\n${bullets(plan.assumptions.map(({ kind, text }) => `[${kind}] ${text}`))}`,
    `## Out of scope\n${bullets(plan.outOfScope)}`,
    additions.length > 0 && `## Added to the plan afterwards by the person: in scope\n${bullets(additions)}`,
    focus.trim() && `## What the person asked you to look at as well\n${focus.trim()}`,
    `## Diff${shown < total ? cut : ""}\n${text}`,
  ];
  return {
    prompt: sections.filter(Boolean).join("\n\n"),
    files: shown,
    lines: text.trim() ? text.trimEnd().split("\n").length : 0,
    truncated: shown < total,
  };
}

/** Whole files from the start of a diff, as many as fit; of a first one that is too long, what fits of it. */
function wholeFiles(diff: string, maxChars: number): { text: string; shown: number; total: number } {
  const files = diff.split(/^(?=diff --git )/m).filter(Boolean);
  let size = 0;
  const tooMuch = files.findIndex((file) => {
    size += file.length;
    return size > maxChars;
  });
  const shown = tooMuch < 0 ? files.length : Math.max(1, tooMuch);
  return { text: files.slice(0, shown).join("").slice(0, maxChars), shown, total: files.length };
}

/** The findings in a model's reply; undefined when it holds no list of them. */
export function parseAudit(reply: string): AuditFinding[] | undefined {
  const findings = jsonIn(reply)?.findings;
  return Array.isArray(findings) ? findings.flatMap((raw) => finding(raw) ?? []).slice(0, FINDINGS_MAX) : undefined;
}

function finding(raw: unknown): AuditFinding | undefined {
  if (!isRecord(raw) || typeof raw.text !== "string" || !raw.text.trim()) return undefined;
  const kind = FINDING_KINDS.find((known) => known === raw.kind);
  if (!kind) return undefined;
  const isNamed = (file: unknown): file is string => typeof file === "string" && file !== "";
  const files = Array.isArray(raw.files) ? raw.files.filter(isNamed).slice(0, FILES_MAX) : [];
  return {
    kind,
    ...(isNamed(raw.file) && { file: raw.file }),
    ...(files.length > 0 && { files }),
    text: clipped(raw.text.trim(), TEXT_MAX),
  };
}
