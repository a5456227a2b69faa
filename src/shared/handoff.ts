// The text by which one agent's branch is handed to another, read back by whoever shows it.

import type { HandoffKind } from "./agents";
import { TOOL } from "./mcp/office";
import { shellWord } from "./shellWord";
import { oneLine } from "./words";

export interface HandoffInput {
  kind: HandoffKind;
  /** The author's name. */
  from: string;
  branch: string;
  base: string;
  /** The author's working folder. */
  worktree: string;
  note?: string;
  /** The receiver's branch starts from the author's already. */
  fresh?: boolean;
}

const NOTE = 400;

/** Branches stand in commands that the receiver runs as they are. */
const safeBranch = (name: string) => name.replace(/[^A-Za-z0-9._/@+-]/g, "_");

const LOOK_FOR =
  "Look for bugs, missed edge cases, risky changes, and missing tests. Do not edit, commit or run anything that changes files.";

const uncommitted = (folder: string) => `Uncommitted edits are in ${folder}: read them with git -C ${folder} diff.`;

function request(kind: HandoffKind, branch: string, fresh?: boolean): string {
  if (kind === "answer") return "Answer briefly and concretely.";
  if (kind === "review") return LOOK_FOR;
  return fresh
    ? `Your branch starts from ${branch}, so their commits are already yours. Read the log first, then carry on from where they stopped.`
    : `Bring their commits into your branch first with: git merge ${branch}. Then read the log and carry on from where they stopped.`;
}

/** What an agent is told when another one's branch is handed to it. The first line is what readers look for. */
export function handoffText({ kind, from, note = "", fresh, ...places }: HandoffInput): string {
  const [branch, base, folder] = [safeBranch(places.branch), safeBranch(places.base), shellWord(places.worktree)];
  const read = {
    review: `git diff ${base}...${branch}`,
    continue: `git log ${base}..${branch}`,
    answer: `git diff ${base}...${branch} --stat`,
  }[kind];
  const words = oneLine(note).slice(0, NOTE);
  return [
    `Hand-off (${kind}) from ${from}: branch ${branch}, based on ${base}.`,
    `Read it with: ${read}`,
    uncommitted(folder),
    request(kind, branch, fresh),
    ...(words ? [`Note from ${from}: ${words}`] : []),
  ].join("\n");
}

/** What a reviewer is asked about another one's branch. */
export function reviewRequest({
  from,
  ...places
}: Pick<HandoffInput, "from" | "branch" | "base" | "worktree">): string {
  const [branch, base, folder] = [safeBranch(places.branch), safeBranch(places.base), shellWord(places.worktree)];
  return [
    `${from} asks you to review their work on branch ${branch}.`,
    `See what changed with: git diff ${base}...${branch} (add --stat for a summary). ${uncommitted(folder)}`,
    LOOK_FOR,
    `When done, send a short verdict with concrete findings to ${from} using ${TOOL.send_message} with to="${from}".`,
  ].join(" ");
}

export interface Handoff extends Pick<HandoffInput, "kind" | "from" | "branch" | "base" | "note"> {
  /** The command that shows the work, or empty. */
  read: string;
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
