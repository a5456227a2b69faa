/*
 * Shows the files that a branch changes against its base, narrowed by kind and search, with the
 * ways to finish the branch below them. The data comes in as `changes`, and what the person
 * narrowed to is held by the parent, so the list itself only filters. What alters something goes
 * through `act`; merging and opening a pull request first read the present state through `run`,
 * then ask the person, then act on the head that was read.
 */
import { useContext, useMemo, useState } from "react";
import { type AgentChanges, type FileChange, staysBehind } from "../../../shared/code";
import { counted } from "../../../shared/words";
import { AskContext } from "../../ui/AskContext";
import { type Choice, MenuItem, QuietButton, SearchField, Segments, SmallMainButton } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import { DropMenu } from "../../ui/Popup";
import { qm } from "../../ui/qm";
import { matcher } from "../tree/rows";
import type { Act } from "./act";
import { CommitBox } from "./CommitBox";
import type { CommitViewProps } from "./CommitView";
import { FileList, Files, type Folds, forGood, type ListForm, MARK, RowButton } from "./Files";

/** The most files that the list draws; the search and the kinds reach the rest. */
const FILE_CAP = 400;

/**
 * The order here is the order of the chips.
 */
const KINDS: readonly [FileChange["status"], string][] = [
  ["added", "New files"],
  ["modified", "Changed files"],
  ["deleted", "Deleted files"],
];

const FORMS: readonly Choice<ListForm>[] = [
  { value: "tree", label: "Tree", hint: "Show the changed files in their folders" },
  { value: "list", label: "List", hint: "Show the changed files as one list, file names first" },
];

type Kind = "all" | FileChange["status"];

/** What the person narrowed the list to; it outlives a look at another list. */
export interface Narrowed {
  kind: Kind;
  search: string;
}

/** Outdated bases that the person keeps, as long as the page lives and whichever agent has them. */
const hintOff = new Set<string>();

/**
 * One array for every drawing without changes: a new `[]` each time would make the memo below
 * filter again.
 */
const NONE: readonly FileChange[] = [];

function StaleHint({ changes, setBase }: { changes: AgentChanges; setBase(name: string): void }) {
  // `hintOff` lies outside React, so adding to it draws nothing; raising this number does.
  const [, drawAgain] = useState(0);
  const { base, files, hint } = changes;
  // The base and the hinted branch together, as "main>develop". Keeping one pair silences just
  // that pair: with another base or another hint the note shows again.
  const pair = `${base}>${hint?.branch}`;
  if (!hint || hintOff.has(pair)) return null;
  return (
    <div className="text-s text-muted wraps stale" role="note">
      <p>
        <b>
          {hint.files === 0
            ? `No changes against ${hint.branch}.`
            : `Only ${counted(hint.files, "file")} differ from ${hint.branch}.`}
        </b>{" "}
        This branch is being compared with <code>{base}</code>, which shows {files.length} changed.
      </p>
      <SmallMainButton onClick={() => setBase(hint.branch)}>
        <span className="cut">Compare with {hint.branch}</span>
      </SmallMainButton>
      <QuietButton
        onClick={() => {
          hintOff.add(pair);
          drawAgain((n) => n + 1);
        }}
      >
        Keep it
      </QuietButton>
    </div>
  );
}

/**
 * The chip for all files is there whatever the counts, so a person can get out of a kind whose
 * last file has gone and whose own chip went with it.
 */
function KindChips({ files, kind, onKind }: { files: readonly FileChange[]; kind: Kind; onKind(kind: Kind): void }) {
  return (
    <div className="wraps kinds" role="group" aria-label="Show">
      <button type="button" className="lifts kind-chip" aria-pressed={kind === "all"} onClick={() => onKind("all")}>
        {counted(files.length, "file")}
      </button>
      {KINDS.map(([status, tip]) => {
        // Counted over all changed files, not those that pass, so the numbers hold still while one
        // searches.
        const count = files.filter((file) => file.status === status).length;
        // A kind without files has no chip. Clicking the pressed one goes back to all.
        return (
          count > 0 && (
            <button
              key={status}
              type="button"
              className="lifts kind-chip"
              data-status={status}
              data-hint={tip}
              aria-pressed={kind === status}
              onClick={() => onKind(kind === status ? "all" : status)}
            >
              <span className="file-mark">{MARK[status]}</span> {count}
            </button>
          )
        );
      })}
    </div>
  );
}

interface BranchListProps extends Pick<CommitViewProps, "agentId" | "view" | "onPick" | "run"> {
  /** Absent until they were read. */
  changes?: AgentChanges;
  /**
   * Held by the parent, since this list is unmounted whenever another mode is shown.
   */
  narrowed: Narrowed;
  onNarrow(change: Partial<Narrowed>): void;
  folds: Folds;
  onView(view: ListForm): void;
  /** The file in the diff. */
  path?: string;
  act: Act;
}

/** Everything that the agent's branch changes compared with its base. */
export function BranchList(props: BranchListProps) {
  const { agentId, changes, narrowed, onNarrow, folds, view, onView, path: shown, onPick, act } = props;
  const ask = useContext(AskContext);
  const { kind, search } = narrowed;
  const files = changes?.files ?? NONE;
  // A file has to pass both tests. The matcher is built once for each search text and then used
  // for all the files.
  const passing = useMemo(() => {
    const passes = matcher(search);
    return files.filter((file) => (kind === "all" || file.status === kind) && passes(file.path));
  }, [files, kind, search]);

  // A "no" ends it before anything is called. `act` is given a function and not a promise, so that
  // the call does not start before `act` runs it.
  const discard = async (path: string) => {
    const yes = await ask(forGood(`Discard uncommitted changes to ${path}?`, "Discard"));
    if (yes) await act("Discarded", () => qm.code.discard(agentId, path));
  };

  // The search and the chips go when no file is changed, while the finishing part stays. The two
  // notes keep apart a branch without changes and a filter that nothing passes; neither shows
  // while `changes` is absent.
  return (
    <>
      {changes && (
        <StaleHint
          changes={changes}
          setBase={(name) => void act(`Now compared with ${name}`, () => qm.code.setBase(agentId, name))}
        />
      )}
      {files.length > 0 && (
        <div className="find">
          <SearchField label="Search changed files" value={search} onChange={(search) => onNarrow({ search })} />
          <Segments label="Show changed files as" value={view} choices={FORMS} onChange={onView} />
        </div>
      )}
      <FileList label="Changed files" form={view} ready={changes !== undefined}>
        <Files
          group="branch"
          files={passing}
          form={view}
          folds={folds}
          shown={shown}
          onPick={onPick}
          most={FILE_CAP}
          rest={(count) => <p className="nothing">…{count} more files · refine with search or the A / M / D filters</p>}
          actions={({ path }) => (
            <RowButton
              kind="drop"
              label={`Discard uncommitted changes to ${path}`}
              onClick={() => void discard(path)}
            />
          )}
        />
        {changes && files.length === 0 && <p className="nothing">No changes yet.</p>}
        {files.length > 0 && passing.length === 0 && <p className="nothing">No changed file matches.</p>}
      </FileList>
      {files.length > 0 && <KindChips files={files} kind={kind} onKind={(next) => onNarrow({ kind: next })} />}
      <Finish {...props} />
    </>
  );
}

/** Committing everything, and the ways in which the branch comes to its base. */
function Finish({ agentId, changes, act, run }: BranchListProps) {
  const ask = useContext(AskContext);
  // Until the changes are read, the plain word stands in the labels, as in "Merge into base".
  const base = changes?.base ?? "base";

  // Reads, asks, then merges, in this order: the question has to tell what would stay behind as
  // things are now, and not as they were when the list was drawn.
  const merge = async () => {
    if (!changes) return;
    const { branch, files } = changes;
    const seen = await run(async () => {
      // Neither depends on the other, so both are read at once; if one fails, the whole reading
      // does and no question is asked.
      const [status, place] = await Promise.all([qm.code.status(agentId), qm.code.place(agentId)]);
      // A file can be staged and changed again after that, and is then in two lists. The set
      // counts it once: `a.ts` in both and `b.ts` untracked make 2, not 3.
      const paths = new Set([...status.staged, ...status.changed, ...status.untracked].map((file) => file.path));
      // Changed entries marked as repositories, less those already counted as uncommitted, so that
      // no path is told of twice.
      const repositories = files
        .filter(({ path, repository }) => repository && !paths.has(path))
        .map(({ path }) => path);
      const left = staysBehind({ uncommitted: paths.size, branch, standsOn: place.branch, repositories });
      // The head goes along to the merge, so the request names the commit that was read before the
      // question, even if the branch moves while the person decides.
      return { left, head: place.head };
    });
    // Nothing was read, so there is nothing to ask about.
    if (!seen) return;
    if (await ask({ title: `Merge ${branch} into ${base} in your checkout?`, body: seen.left, confirm: "Merge" }))
      await act("Merged into", () => qm.code.merge(agentId, seen.head), true);
  };

  // The same order as in `merge`, but only the place is read, as this question lists nothing that
  // stays behind.
  const openPr = async () => {
    if (!changes) return;
    const seen = await run(() => qm.code.place(agentId));
    const title = `Push ${changes.branch} to origin and open a pull request against ${base}?`;
    if (seen && (await ask({ title, confirm: "Push" })))
      await act("Pull request", () => qm.code.pr(agentId, seen.head), true);
  };
  // `how` is the React key of each entry, so the two texts have to differ.
  const ways = [
    { label: `Merge into ${base}`, how: "in your checkout, keeping each commit", go: merge },
    { label: "Push & open PR", how: `against ${base}`, go: openPr },
  ];

  // The button merges directly, and the menu offers both ways. A press by keyboard has a click
  // count of 0, so it passes the test against double clicks as a first click does.
  return (
    <div className="gap-s stack finish">
      <CommitBox
        agentId={agentId}
        label="Commit all"
        act={act}
        commit={(message) => qm.code.commit(agentId, message)}
      />
      <div className="ways">
        <button
          type="button"
          className="btn merge"
          disabled={!changes?.files.length}
          // The second half of a double click asks nothing again.
          onClick={({ detail }) => detail < 2 && void merge()}
        >
          <span className="cut">Merge into {base}</span>
        </button>
        <DropMenu
          label="More ways to finish"
          button={<OutlineIcon name="chevron" size={12} />}
          className="btn more"
          place="end above"
        >
          {(close) =>
            changes &&
            ways.map(({ label, how, go }) => (
              <MenuItem
                key={how}
                className="menu-item way"
                onClick={() => {
                  // Closed first, so that the menu does not stay open behind the question that
                  // `go` asks.
                  close();
                  void go();
                }}
              >
                {label}
                <small>{how}</small>
              </MenuItem>
            ))
          }
        </DropMenu>
      </div>
    </div>
  );
}
