// The two sides of the file that the Changes view shows.
import { useEffect, useRef, useState } from "react";
import { errText } from "../../../bridge/errors";
import { type DiffPair, type SentPair, textOf } from "../../../shared/code";
import { qm } from "../../ui/qm";
import { toEditor } from "../files/text";
import type { Follow } from "../useErrors";
import type { Work } from "./useWork";
import type { Mode } from "./ViewSwitch";

interface DiffOf {
  agentId: string;
  repo?: string;
  mode: Mode;
  path?: string;
  /** The open commit. */
  commit?: string;
}

function ask({ agentId, repo, mode, path, commit }: DiffOf & { path: string }): Promise<SentPair> {
  if (mode === "dirty") return qm.code.dirtyDiff(agentId, path, repo);
  if (mode === "history" && commit) return qm.code.commitDiff(agentId, commit, path, repo);
  return qm.code.diff(agentId, path);
}

async function read(of: DiffOf & { path: string }): Promise<DiffPair> {
  const { original, current, ...rest } = await ask(of);
  return { original: textOf(original), current: textOf(current), ...rest };
}

const LARGE = 1_000_000;
/** So large that the editor gets it plain, and that it is read again only after the agent's steps, not while it is at one. */
export const isLarge = ({ original, current }: DiffPair) => original.length + current.length > LARGE;

/** The diff of the file that shows: absent until it was read, never another file's. Every look at the work reads it again. */
export function useDiff(of: DiffOf, { seen, tick }: Work, follow: Follow): DiffPair | undefined {
  const { mode, path, commit } = of;
  const name = JSON.stringify([mode, commit, path]);
  const [answer, setAnswer] = useState<{ name: string; pair: DiffPair }>();
  const now = useRef({ name, asked: 0, shown: 0 });
  now.current.name = name;
  const mine = answer?.name === name ? answer.pair : undefined;
  const large = mine !== undefined && isLarge(mine);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the name stands for everything that is asked for
  useEffect(() => {
    if (!path) return;
    const asked = ++now.current.asked;
    const show = (pair: DiffPair, failed = false) => {
      if (now.current.name !== name || asked < now.current.shown) return;
      if (!failed) now.current.shown = asked;
      // What was read before stays through a failure.
      setAnswer((before) => (before?.name === name && (failed || same(before.pair, pair)) ? before : { name, pair }));
    };
    void follow("diff", () =>
      read({ ...of, path }).then(show, (error) => {
        show({ original: "", current: "", note: errText(error) }, true);
        throw error;
      }),
    );
    // A commit never changes.
  }, [name, mode === "history" ? 0 : large ? tick : seen]);

  return path ? mine : undefined;
}

const same = (a: DiffPair, b: DiffPair) => a.original === b.original && a.current === b.current && a.note === b.note;

/** Why there is nothing to see in a diff, when that is so. */
export function emptyDiff({ original, current, note }: DiffPair): string | undefined {
  if (note) return note;
  if (!original && !current) return "The file is empty, or gone.";
  if (original === current) return "Nothing in the text differs.";
  if (toEditor(original) !== toEditor(current)) return undefined;
  const marks = [original, current].map((text) => text.startsWith("\uFEFF"));
  return marks[0] === marks[1] ? "Only the line ends differ." : "Only the byte-order mark differs.";
}

interface LineChange {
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
