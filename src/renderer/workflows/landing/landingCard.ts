// What an agent's branch still needs from the person before it may land: one card at the end of the conversation.
import { counted } from "../../../shared/words";
import type { AuditFinding, AuditFindingKind } from "../../../shared/workflows/events";
import type { AuditState, HeldMerge, MergeCheck } from "../../../shared/workflows/landing";

export interface StepCardLine {
  text: string;
  /** What a finding is about. */
  where?: string;
  /** Its place among the review's findings. */
  index?: number;
  kind?: AuditFindingKind;
  files: string[];
}

export interface StepCardSpec {
  kind: "unrelated" | "hold" | "aside" | "running" | "clean" | "failed" | "audit";
  tag: string;
  title: string;
  lines: StepCardLine[];
  /** How many lines were left out. */
  more: number;
  /** `allow`: only the person's word is missing. */
  actions: { seenAll?: boolean; again?: boolean; aside?: boolean; allow?: boolean; undo?: boolean };
  againLabel?: string;
  /** When the review under way began. */
  since?: number;
}

interface Known {
  merge?: MergeCheck;
  /** Git holds a merge or a push until the person decides. */
  held: boolean;
  /** What was held, and why, where the branch's own check doesn't speak of that. */
  asks?: { what: "push" | "merge"; reasons: readonly string[] };
  working: boolean;
  /** The branch shares no history with its base. */
  unrelated?: { branch: string; base: string };
  now: number;
}

const SHOWN = 4;
/** So long the card says that a review found nothing. */
export const CLEAN_MS = 6000;

const WHERE: Record<AuditFindingKind, string> = {
  "out-of-scope": "out of scope",
  "goal-unmet": "goal not met",
  "guess-wrong": "guess may be wrong",
};

const findingFiles = ({ file, files }: AuditFinding): string[] => files ?? (file ? [file] : []);

export const pushOrMerge = (merge: MergeCheck | undefined): "push" | "merge" =>
  merge?.land === "pr" ? "push" : "merge";

/** What git holds, where the branch's own check doesn't tell of it: other agents' work may go along. */
export function asksOf(hold: HeldMerge | undefined, merge: MergeCheck | undefined, hasBranch: boolean): Known["asks"] {
  const what = hold?.merges ? "merge" : "push";
  const isOther = hold?.merges || hold?.also || what !== pushOrMerge(merge);
  return hold && isOther && (merge || hold.also || !hasBranch) ? { what, reasons: hold.held } : undefined;
}

/** The findings that the person hasn't marked as seen. */
export const unseenFindings = (audit: AuditState | undefined): number[] =>
  audit?.state === "done" ? audit.findings.flatMap(({ seen }, index) => (seen ? [] : index)) : [];

function findingLine(finding: AuditFinding, index: number): StepCardLine {
  const files = findingFiles(finding);
  const covers = files.length > 1 ? counted(files.length, "file") : files[0];
  const where = [WHERE[finding.kind], covers].filter(Boolean).join(" · ");
  return { text: finding.text, where, index, kind: finding.kind, files };
}

export function stepCardOf({ merge, held, asks, working, unrelated, now }: Known): StepCardSpec | undefined {
  if (working) return undefined;
  const card = (kind: StepCardSpec["kind"], tag: string, title: string, more: Partial<StepCardSpec> = {}) => ({
    kind,
    tag,
    title,
    lines: [],
    more: 0,
    actions: {},
    ...more,
  });
  if (unrelated) {
    const { base } = unrelated;
    const title = `This branch does not come from ${base}'s history: reset it onto ${base} before landing`;
    return card("unrelated", "NOT LANDABLE", title);
  }
  const hold = (what: "push" | "merge", holds: readonly string[], more: Partial<StepCardSpec>) =>
    card(
      "hold",
      what === "push" ? "PUSH HELD" : "LAND HELD",
      `${counted(holds.length, "thing")} ${holds.length === 1 ? "holds" : "hold"} the ${what}`,
      more,
    );
  const reasonLines = (holds: readonly string[]) => holds.slice(0, SHOWN).map((text) => ({ text, files: [] }));
  // An agent in the project's own folder has no branch to look at, but git holds its push all the same.
  if (!merge)
    return (
      asks &&
      hold(asks.what, asks.reasons, {
        lines: reasonLines(asks.reasons),
        more: Math.max(0, asks.reasons.length - SHOWN),
        actions: { aside: true },
      })
    );

  const { audit, blocking, commits } = merge;
  const unseen = unseenFindings(audit);
  const findings = audit.state === "done" ? audit.findings : [];
  const lines = unseen.slice(0, SHOWN).map((index) => findingLine(findings[index]!, index));
  const seenAll = unseen.length > 0;
  const hidden = Math.max(0, unseen.length - SHOWN);

  if (held) {
    const { what, reasons: holds } = asks ?? { what: pushOrMerge(merge), reasons: blocking };
    if (holds.length === 0) return undefined;
    const again = audit.state === "not-run";
    const isReady = asks?.what === "merge" && blocking.length === 0 && !seenAll && !again;
    return hold(what, holds, {
      lines: [...reasonLines(holds), ...lines],
      more: Math.max(0, holds.length - SHOWN) + hidden,
      actions: { seenAll, again, ...(isReady ? { allow: true } : { aside: true }) },
      ...(again && { againLabel: "Run the audit" }),
    });
  }
  if (merge.asideAudit) {
    const left = seenAll ? ` · ${counted(unseen.length, "thing")} not looked at` : "";
    return card("aside", "SET ASIDE", `You set the audit aside${left}`, { actions: { undo: true } });
  }
  if (audit.state === "running") {
    const title = `Reviewing ${counted(commits, "commit")} against your plan`;
    return card("running", "AUDIT", title, { actions: { aside: true }, since: audit.since });
  }
  if (audit.state === "done" && findings.length === 0 && now - audit.t < CLEAN_MS) {
    return card("clean", "AUDIT", `Found nothing in ${counted(commits, "commit")}`);
  }
  if (audit.state === "failed") {
    return card("failed", "AUDIT", "The audit failed", {
      lines: [{ text: audit.reason, files: [] }],
      actions: { again: true, aside: true },
      againLabel: "Run the audit again",
    });
  }
  if (!seenAll) return undefined;
  return card("audit", "AUDIT", `${counted(unseen.length, "thing")} to look at`, {
    lines,
    more: hidden,
    actions: { seenAll, aside: true },
  });
}
