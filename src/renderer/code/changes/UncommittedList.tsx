/*
 * Shows a worktree's uncommitted files in up to three groups and lets the person stage, unstage,
 * discard and commit them. The status comes in as a prop and isn't altered here: buttons send
 * requests through act, and the rows change when another status arrives. The search filters the
 * rows alone, while counts and group-wide buttons go by the full status. Staging requests under
 * way are held in a ref, which a commit waits for before it chooses between the staged files and
 * everything.
 */
import { useContext, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { FileChange, WorktreeStatus } from "../../../shared/code";
import { counted } from "../../../shared/words";
import { AskContext } from "../../ui/AskContext";
import { LinkButton, SearchField } from "../../ui/Controls";
import { takeOver } from "../../ui/keyboard";
import { qm } from "../../ui/qm";
import { matcher } from "../tree/rows";
import type { Act } from "./act";
import { CommitBox } from "./CommitBox";
import { FileList, Files, forGood, type ListForm, RowButton, useFolds } from "./Files";
import { countOf } from "./useWork";

/** How a group's files are thrown away. */
interface Drop {
  /**
   * Begins the button's label, as in "Delete notes.txt"; the next field begins its tip and the
   * question asked beforehand.
   */
  name: string;
  about: string;
  confirm: string;
  /**
   * The word handed to act for the finished request.
   */
  done: string;
}

interface Group {
  /**
   * Also the key into the status, the filtered files and the folds. The merge flag is excluded
   * because it holds no files.
   */
  id: Exclude<keyof WorktreeStatus, "merging">;
  title: string;
  /** Its buttons stage files; those of the staged ones take them back. */
  stages: boolean;
  /**
   * Absent for staged files, whose rows offer only to unstage.
   */
  drop?: Drop;
}

/**
 * The groups appear in this order.
 */
const GROUPS: readonly Group[] = [
  { id: "staged", title: "Staged", stages: false },
  {
    id: "changed",
    title: "Changes",
    stages: true,
    drop: {
      name: "Discard changes to",
      about: "Discard uncommitted changes to",
      confirm: "Discard",
      done: "Discarded",
    },
  },
  {
    id: "untracked",
    title: "New files",
    stages: true,
    drop: { name: "Delete", about: "Delete the new file", confirm: "Delete", done: "Deleted" },
  },
];

interface UncommittedListProps {
  agentId: string;
  repo?: string;
  /** Absent until it was read. */
  status?: WorktreeStatus;
  /** The file in the diff. */
  path?: string;
  onPick(path: string): void;
  view: ListForm;
  act: Act;
}

/** The list keeps the keyboard when the row that had it goes: its neighbour takes over. */
function useNeighbour() {
  const list = useRef<HTMLDivElement>(null);
  // Key of the row that shall take over; undefined while no handover is pending.
  const heir = useRef<string>(undefined);

  // Has to run while the row is still in the document. Of rows a, b, c, leaving b names c and
  // leaving c names b; a lone row has no heir.
  const leave = (key: string) => {
    const rows = [...list.current!.querySelectorAll<HTMLElement>(".pick[data-file]")];
    const at = rows.findIndex((row) => row.dataset.key === key);
    // Only the keyboard stands on a row.
    heir.current = rows[at] === document.activeElement ? (rows[at + 1] ?? rows[at - 1])?.dataset.key : undefined;
  };
  // Without a dependency list this runs after every render, because the row goes only with some
  // later status.
  useLayoutEffect(() => {
    // While the keyboard is still inside the list the heir is kept for a later render.
    if (!heir.current || list.current?.contains(document.activeElement)) return;
    // Escaping lets a path that contains a quote or a backslash stand inside the quoted selector.
    takeOver(list.current?.querySelector<HTMLElement>(`[data-key="${CSS.escape(heir.current)}"]`));
    // Cleared even when no such row was found, so that a later render doesn't pull the keyboard
    // back.
    heir.current = undefined;
  });
  return { list, leave };
}

/** The files that are not committed yet: staging, discarding, committing. */
export function UncommittedList(props: UncommittedListProps) {
  const { agentId, repo, status, path: shown, onPick, view, act } = props;
  const ask = useContext(AskContext);
  const [search, setSearch] = useState("");
  // Keeps the folds of each agent, repo and group apart.
  const tree = `${agentId} ${repo ?? ""}`;
  const folds = {
    staged: useFolds(`${tree} staged`),
    changed: useFolds(`${tree} changed`),
    untracked: useFolds(`${tree} untracked`),
  };
  const { list, leave } = useNeighbour();

  const total = status ? countOf(status) : 0;
  const staged = status?.staged.length ?? 0;
  const changed = new Set(status?.changed.map(({ path }) => path));
  // Staged files that were edited again: with a and b staged, and b and c changed, this is 1. It
  // drives the warning beside the commit box.
  const outdated = status?.staged.filter(({ path }) => changed.has(path)).length ?? 0;
  /** Nothing is left to commit but the merge itself. */
  const isMerge = total === 0 && status?.merging === true;
  const passing = useMemo(() => {
    const passes = matcher(search);
    const only = (files: FileChange[] = []) => files.filter((file) => passes(file.path));
    return { staged: only(status?.staged), changed: only(status?.changed), untracked: only(status?.untracked) };
  }, [status, search]);

  /** Whether all that was just staged or unstaged went through. */
  const moving = useRef<Promise<boolean>>(undefined);
  const move = ({ stages }: Group, paths: string[]) => {
    const moved = stages
      ? act("Staged", () => qm.code.stage(agentId, paths, repo))
      : act("Unstaged", () => qm.code.unstage(agentId, paths, repo));
    // Chains this request to those still pending, so the promise tells whether all of them worked.
    // With nothing pending the first value is undefined, which counts as success; hence the
    // comparison with false.
    const all = Promise.all([moving.current, moved]).then(([before, now]) => {
      // Only the newest chain clears the ref; an earlier one that ends first must leave its
      // successor in place.
      if (moving.current === all) moving.current = undefined;
      return before !== false && now;
    });
    moving.current = all;
  };
  const commit = async (message: string) => {
    // With nothing staged the commit takes everything, and that is also the way a merge without
    // files is concluded.
    let only = staged > 0;
    if (moving.current) {
      // What was staged a moment ago counts, though the list doesn't show it yet.
      if (!(await moving.current)) {
        throw new Error("Not committed: not all files could be staged or unstaged.");
      }
      // The staged count above belongs to the last render, so the status is read afresh after the
      // wait.
      only = (await qm.code.status(agentId, repo)).staged.length > 0;
    }
    await (only ? qm.code.commitStaged(agentId, message, repo) : qm.code.commit(agentId, message, repo));
  };
  const discard = async ({ about, confirm, done }: Drop, path: string) => {
    // Declining the question ends it here, and no request is sent.
    if (await ask(forGood(`${about} ${path}?`, confirm))) await act(done, () => qm.code.discard(agentId, path, repo));
  };

  const actionsOf = (group: Group, path: string) => {
    const { id, stages, drop } = group;
    return (
      <>
        {drop && (
          <RowButton
            kind="drop"
            label={`${drop.name} ${path}`}
            tip={`${drop.about} ${path}`}
            onClick={() => void discard(drop, path)}
          />
        )}
        <RowButton
          kind="stage"
          sign={stages ? "+" : "−"}
          label={`${stages ? "Stage" : "Unstage"} ${path}`}
          onClick={() => {
            // Comes before the move, since the neighbours are read from the rows as they stand
            // now.
            leave(`${id}/${path}`);
            move(group, [path]);
          }}
        />
      </>
    );
  };

  return (
    <>
      {status && total > 0 && (
        <>
          <p className="wraps note files-summary" role="group" aria-label="Uncommitted files">
            <b>{counted(total, "file")}</b>
            <span>{staged} staged</span>
            <span>{status.changed.length} changed</span>
            <span>{status.untracked.length} new</span>
          </p>
          <SearchField label="Search uncommitted files" value={search} onChange={setSearch} />
        </>
      )}
      <FileList ref={list} label="Uncommitted files" form={view} ready={status !== undefined}>
        {status &&
          GROUPS.map((group) => {
            const { id, title, stages } = group;
            // The unfiltered files: a group keeps its heading and full count while the search
            // hides its rows, and its button moves the hidden files too.
            const files = status[id];
            if (!files.length) return null;
            return (
              <section key={id} className="file-group" data-group={id}>
                <header>
                  <h3 className="text-muted text-s">{title}</h3>
                  <span className="note nums number">{files.length}</span>
                  <LinkButton
                    onClick={() =>
                      move(
                        group,
                        files.map((file) => file.path),
                      )
                    }
                  >
                    {stages ? "Stage all" : "Unstage all"}
                  </LinkButton>
                </header>
                <Files
                  group={id}
                  files={passing[id]}
                  form={view}
                  folds={folds[id]}
                  shown={shown}
                  onPick={onPick}
                  actions={(file) => actionsOf(group, file.path)}
                />
              </section>
            );
          })}
        {status && total === 0 && (
          <p className="nothing">
            {isMerge ? (
              <>
                <b>A merge is under way.</b> It changes no file here: its conflicts were settled for this side.
              </>
            ) : (
              <>
                <b>Nothing uncommitted.</b> Everything this agent changed is committed.
              </>
            )}
          </p>
        )}
        {total > 0 && countOf(passing) === 0 && <p className="nothing">No uncommitted file matches.</p>}
      </FileList>
      <CommitBox
        agentId={agentId}
        repo={repo}
        label={isMerge ? "Commit merge" : staged ? `Commit ${staged} staged` : "Commit all"}
        primary={staged > 0 || isMerge}
        disabled={total === 0 && !isMerge}
        hint={
          isMerge
            ? "The commit concludes the merge."
            : total === 0
              ? undefined
              : outdated
                ? `${counted(outdated, "staged file")} changed since: stage again, or the commit takes the old version.`
                : staged
                  ? "Only the staged files are committed."
                  : "Nothing is staged, so Commit all takes every change above, new files included."
        }
        act={act}
        commit={commit}
      />
    </>
  );
}
