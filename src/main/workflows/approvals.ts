// The commands that the person let a project's workflow file run. An approval is for one version of the file.
import { entriesOf, isRecord } from "../../shared/clean";
import { readClean, writeJson } from "../base/files";

interface Approval {
  /** Of the workflow. */
  id: string;
  commands: string[];
  at: number;
}

export type Approvals = ReturnType<typeof createApprovals>;

/** Approvals by the hash of the file's text. This app alone writes there. */
export function createApprovals(file: string) {
  const approved = new Map(Object.entries(readClean(file, approvalsIn).approved));

  return {
    has: (hash: string | undefined): boolean => hash !== undefined && approved.has(hash),
    approve(hash: string, approval: Approval): void {
      writeJson(file, { approved: { ...Object.fromEntries(approved), [hash]: approval } });
      approved.set(hash, approval);
    },
    /** What was approved last for another version of that workflow. */
    previous(id: string, hash: string): (Approval & { hash: string }) | undefined {
      const others = [...approved].filter(([other, approval]) => approval.id === id && other !== hash);
      const [last] = others.sort(([, a], [, b]) => b.at - a.at);
      return last && { ...last[1], hash: last[0] };
    },
  };
}

const approvalsIn = (stored: unknown): { approved: Record<string, Approval> } => ({
  approved: Object.fromEntries(
    entriesOf(isRecord(stored) && stored.approved).filter((entry): entry is [string, Approval] => isApproval(entry[1])),
  ),
});

const isApproval = (value: unknown): value is Approval =>
  isRecord(value) && typeof value.id === "string" && Array.isArray(value.commands) && typeof value.at === "number";
