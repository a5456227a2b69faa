import { useContext, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { FileChange, WorktreeStatus } from "../../../shared/code";
import { AskContext } from "../../shell/AskContext";
import { qm } from "../../ui/qm";
import { matcher } from "../tree/rows";
import type { Run } from "../useErrors";
import { CommitBox } from "./CommitBox";
import { FileList, Files, type ListForm, RowButton, useFolds } from "./Files";
import { countOf } from "./work";

interface UncommittedListProps {
  agentId: string;
  repo?: string;
  /** Absent until it was read. */
  status?: WorktreeStatus;
  /** The file in the diff. */
  path?: string;
  onPick(path: string): void;
  /** Looks at the worktree again. */
  onChanged(): Promise<void>;
  view: ListForm;
  run: Run;
  notice(text: string): void;
}

/** The list keeps the keyboard when the row that had it goes: its neighbour takes over. */
function useNeighbour() {
  const list = useRef<HTMLDivElement>(null);
  const heir = useRef<string>(undefined);

  const leave = (key: string) => {
    const rows = [...list.current!.querySelectorAll<HTMLElement>(".pick[data-file]")];
    const at = rows.findIndex((row) => row.dataset.key === key);
    // Only the keyboard stands on a row.
    heir.current = rows[at] === document.activeElement ? (rows[at + 1] ?? rows[at - 1])?.dataset.key : undefined;
  };
  useLayoutEffect(() => {
    if (!heir.current || list.current?.contains(document.activeElement)) return;
    list.current?.querySelector<HTMLElement>(`[data-key="${CSS.escape(heir.current)}"]`)?.focus();
    heir.current = undefined;
  });
  return { list, leave };
}

/** The files that are not committed yet: staging, discarding, committing. */
export function UncommittedList(props: UncommittedListProps) {
  const { agentId, repo, status, path: shown, onPick, onChanged, view, run, notice } = props;
  const ask = useContext(AskContext);
  const [search, setSearch] = useState("");
  const folds = { staged: useFolds(), changed: useFolds(), untracked: useFolds() };
  const { list, leave } = useNeighbour();

  const total = status ? countOf(status) : 0;
  const staged = status?.staged.length ?? 0;
  const passing = useMemo(() => {
    const passes = matcher(search);
    const only = (files: FileChange[] = []) => files.filter((file) => passes(file.path));
    return { staged: only(status?.staged), changed: only(status?.changed), untracked: only(status?.untracked) };
  }, [status, search]);

  /** Does one thing and says so; whether it worked. */
  const act = async (word: string, request: () => Promise<void>): Promise<boolean> => {
    const done = await run(async () => {
      await request();
      return true;
    });
    if (!done) return false;
    notice(word);
    await onChanged();
    return true;
  };
  const stage = (paths: string[]) => act("Staged", () => qm.code.stage(agentId, paths, repo));
  const unstage = (paths: string[]) => act("Unstaged", () => qm.code.unstage(agentId, paths, repo));
  const discard = async (path: string, what: string, word: string) => {
    const yes = await ask({
      title: `${what} ${path}?`,
      body: "This cannot be undone.",
      confirm: word === "Deleted" ? "Delete" : "Discard",
      danger: true,
    });
    if (yes) await act(word, () => qm.code.discard(agentId, path, repo));
  };

  const stageButton = (group: string, path: string) => (
    <RowButton
      kind="stage"
      sign="+"
      label={`Stage ${path}`}
      onClick={() => {
        leave(`${group}/${path}`);
        void stage([path]);
      }}
    />
  );
  const groups: {
    id: keyof WorktreeStatus;
    title: string;
    all: string;
    onAll(paths: string[]): Promise<boolean>;
    actions(file: FileChange): React.ReactNode;
  }[] = [
    {
      id: "staged",
      title: "Staged",
      all: "Unstage all",
      onAll: unstage,
      actions: ({ path }) => (
        <RowButton
          kind="stage"
          sign="−"
          label={`Unstage ${path}`}
          onClick={() => {
            leave(`staged/${path}`);
            void unstage([path]);
          }}
        />
      ),
    },
    {
      id: "changed",
      title: "Changes",
      all: "Stage all",
      onAll: stage,
      actions: ({ path }) => (
        <>
          <RowButton
            kind="drop"
            sign="✕"
            label={`Discard changes to ${path}`}
            tip={`Discard uncommitted changes to ${path}`}
            onClick={() => void discard(path, "Discard uncommitted changes to", "Discarded")}
          />
          {stageButton("changed", path)}
        </>
      ),
    },
    {
      id: "untracked",
      title: "New files",
      all: "Stage all",
      onAll: stage,
      actions: ({ path }) => (
        <>
          <RowButton
            kind="drop"
            sign="✕"
            label={`Delete ${path}`}
            tip={`Delete the new file ${path}`}
            onClick={() => void discard(path, "Delete the new file", "Deleted")}
          />
          {stageButton("untracked", path)}
        </>
      ),
    },
  ];

  return (
    <>
      {status && total > 0 && (
        <>
          <p className="summary" role="group" aria-label="Uncommitted files">
            <b>
              {total} {total === 1 ? "file" : "files"}
            </b>
            <span>{staged} staged</span>
            <span>{status.changed.length} changed</span>
            <span>{status.untracked.length} new</span>
          </p>
          <input
            className="field find"
            type="search"
            placeholder="Search uncommitted files…"
            aria-label="Search uncommitted files"
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
        </>
      )}
      <FileList ref={list} label="Uncommitted files" form={view}>
        {status &&
          groups.map(({ id, title, all, onAll, actions }) => {
            const files = status[id];
            if (!files.length) return null;
            return (
              <section key={id} className="file-group" data-group={id}>
                <header>
                  <h3>{title}</h3>
                  <span className="number">{files.length}</span>
                  <button type="button" className="btn link" onClick={() => void onAll(files.map((file) => file.path))}>
                    {all}
                  </button>
                </header>
                <Files
                  group={id}
                  files={passing[id]}
                  form={view}
                  folds={folds[id]}
                  shown={shown}
                  onPick={onPick}
                  actions={actions}
                />
              </section>
            );
          })}
        {status && total === 0 && (
          <p className="nothing">
            <b>Nothing uncommitted.</b> Everything this agent changed is committed.
          </p>
        )}
        {total > 0 && countOf(passing) === 0 && <p className="nothing">No uncommitted file matches.</p>}
      </FileList>
      <CommitBox
        label={staged ? `Commit ${staged} staged` : "Commit all"}
        primary={staged > 0}
        disabled={total === 0}
        hint={
          total === 0
            ? undefined
            : staged
              ? "Only the staged files are committed."
              : "Nothing is staged, so Commit all takes every change above, new files included."
        }
        onCommit={(message) =>
          act("Committed", () =>
            staged ? qm.code.commitStaged(agentId, message, repo) : qm.code.commit(agentId, message, repo),
          )
        }
      />
    </>
  );
}
