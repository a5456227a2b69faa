// The text by which one agent's branch is handed to another, read back by whoever shows it.
import type { HandoffKind } from "./agents";

export interface Handoff {
  kind: HandoffKind;
  from: string;
  branch: string;
  base: string;
  /** The command that shows the work, or empty. */
  read: string;
  note?: string;
}

const FIRST = /^Hand-off \((review|continue|answer)\) from ([^:\n]+): branch (\S+), based on (\S+)\.$/;

/** The hand-off that a text is, or null. */
export function parseHandoff(text: string): Handoff | null {
  const lines = text.split("\n");
  const [, kind, from, branch, base] = FIRST.exec(lines[0]!) ?? [];
  if (!kind) return null;
  const after = (start: string) => lines.find((line) => line.startsWith(start))?.slice(start.length) ?? "";
  const note = after(`Note from ${from}: `);
  return {
    kind: kind as HandoffKind,
    from: from!,
    branch: branch!,
    base: base!,
    read: after("Read it with: "),
    ...(note && { note }),
  };
}
