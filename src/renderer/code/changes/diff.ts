// The two sides of the file that the Changes view shows.
import { useEffect, useRef, useState } from "react";
import { errText } from "../../../bridge/errors";
import type { DiffPair } from "../../../shared/code";
import { qm } from "../../ui/qm";
import type { Follow } from "../useErrors";
import type { Mode } from "./ViewSwitch";

export interface DiffOf {
  agentId: string;
  repo?: string;
  mode: Mode;
  path?: string;
  /** The open commit. */
  commit?: string;
}

function read({ agentId, repo, mode, path, commit }: DiffOf & { path: string }): Promise<DiffPair> {
  if (mode === "dirty") return qm.code.dirtyDiff(agentId, path, repo);
  if (mode === "history" && commit) return qm.code.commitDiff(agentId, commit, path, repo);
  return qm.code.diff(agentId, path);
}

/** The diff of the file that shows: absent until it was read, never another file's. Every tick reads it again. */
export function useDiff(of: DiffOf, tick: number, follow: Follow): DiffPair | undefined {
  const { mode, path, commit } = of;
  const name = JSON.stringify([mode, commit, path]);
  const [answer, setAnswer] = useState<{ name: string; pair: DiffPair }>();
  const now = useRef({ name, asked: 0, shown: 0 });
  now.current.name = name;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the name stands for everything that is asked for
  useEffect(() => {
    if (!path) return;
    const mine = ++now.current.asked;
    const show = (pair: DiffPair) => {
      if (now.current.name !== name || mine < now.current.shown) return;
      now.current.shown = mine;
      setAnswer((before) => (before?.name === name && same(before.pair, pair) ? before : { name, pair }));
    };
    void follow("diff", () =>
      read({ ...of, path }).then(show, (error) => {
        show({ original: "", current: "", note: errText(error) });
        throw error;
      }),
    );
    // A commit never changes.
  }, [name, mode === "history" ? 0 : tick]);

  return path && answer?.name === name ? answer.pair : undefined;
}

const same = (a: DiffPair, b: DiffPair) => a.original === b.original && a.current === b.current && a.note === b.note;

/** Why there is nothing to see in a diff, when that is so. */
export function emptyDiff({ original, current, note }: DiffPair): string | undefined {
  if (note) return note;
  if (!original && !current) return "The file is empty.";
  if (original === current) return "Nothing in the text differs.";
  const unended = (text: string) => text.replace(/\r\n?/g, "\n");
  return unended(original) === unended(current) ? "Only the line ends differ." : undefined;
}

export interface LineChange {
  originalStartLineNumber: number;
  originalEndLineNumber: number;
  modifiedStartLineNumber: number;
  modifiedEndLineNumber: number;
}

/** The old lines that the changes in these new lines replaced, whole. A change's missing side ends at 0. */
export function replacedLines(
  changes: readonly LineChange[],
  from: number,
  to: number,
): { from: number; to: number } | undefined {
  const touched = changes.filter(
    ({ originalEndLineNumber, modifiedStartLineNumber: start, modifiedEndLineNumber: end }) =>
      originalEndLineNumber > 0 && start <= to && (end || start) >= from,
  );
  if (!touched.length) return undefined;
  return {
    from: Math.min(...touched.map((change) => change.originalStartLineNumber)),
    to: Math.max(...touched.map((change) => change.originalEndLineNumber)),
  };
}
