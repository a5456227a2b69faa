/*
 * Lays out the review of an agent's work: a list in one of three modes on the left, and the diff
 * of the picked file on the right. `useWork` reads the changes, the status and the commits; mode,
 * path and commit say what is picked, and `useDiff` turns both into the pair that the diff draws.
 * The lists share one set of callbacks, so a pick in any of them sets the same path. Actions go
 * through `useAct`, which is given `lookAgain` to read the work anew.
 */
import { type KeyboardEvent as Press, useCallback, useEffect, useMemo, useRef, useState } from "react";
import { CONTEXT_KEY, CONTEXTS, FOLD_KEY, type FoldChoice, readFold } from "../../text/editor/options";
import { BasePicker } from "../../ui/BasePicker";
import { type Choice, Segments } from "../../ui/Controls";
import { intoSight } from "../../ui/focus";
import { IconButton } from "../../ui/Icons";
import { takeOver, whenGone } from "../../ui/keyboard";
import { keep, recall } from "../../ui/memory";
import { qm } from "../../ui/qm";
import { Said } from "../../ui/Said";
import { SideSizer, useSideWidth } from "../../ui/SideSizer";
import { listen } from "../../ui/together";
import { ContextTray } from "../ask/ContextTray";
import type { CodeJump } from "../ask/useAskSelection";
import { useErrors } from "../useErrors";
import { useLeft } from "../useLeft";
import { useAct } from "./act";
import { BranchList, type Narrowed } from "./BranchList";
import { DiffView } from "./DiffView";
import { useDiff } from "./diff";
import { type ListForm, OutwardContext, useFolds } from "./Files";
import { HistoryList } from "./HistoryList";
import { UncommittedList } from "./UncommittedList";
import { countOf, useWork } from "./useWork";
import { type Mode, ViewSwitch } from "./ViewSwitch";

const VIEW_KEY = "qm.changes.view";
export interface ChangesViewProps {
  agentId: string;
  agentName: string;
  /** The picked repository in the folder of an agent in place. */
  repo?: string;
  /** Changes whenever the agent may have written files. */
  workDone: number;
  /** The agent is at something that may write files before it ends. */
  working: boolean;
  /** Of an agent with a branch of its own. */
  own?: { branch: string; base: string };
  /** Of an agent in place: the branch its folder is on, empty before the first commit. */
  place?: { branch: string };
  /** The person changed something: that folder may be on another branch now, or on its first one. */
  onActed?(): Promise<void>;
  onJump(jump: CodeJump): void;
  onOpenChat(): void;
}

/** How unchanged code shows in the diff, kept between runs. */
function useFold(): [FoldChoice, (change: Partial<FoldChoice>) => void] {
  // Read from memory once, at the mount; after that the state leads and memory only follows.
  const [fold, setFold] = useState(() => readFold(recall));
  const choose = (change: Partial<FoldChoice>) => {
    // A change names just what is new: `{ context: 10 }` on `{ fold: false, context: 3 }` gives `{
    // fold: false, context: 10 }`. Both parts are then written, including the one that stayed.
    const next = { ...fold, ...change };
    keep(FOLD_KEY, next.fold ? "fold" : "show");
    keep(CONTEXT_KEY, String(next.context));
    setFold(next);
  };
  return [fold, choose];
}

/**
 * Words in place of true and false: `FoldControls` turns the flag into one of them, and the choice
 * back into the flag.
 */
const FOLDS: readonly Choice<"show" | "fold">[] = [
  { value: "show", label: "Show", hint: "Show all the code of the file" },
  { value: "fold", label: "Fold", hint: "Fold the code around the changes" },
];

/**
 * A select gives its value as text, so the number of lines is turned back with `Number` before it
 * goes up.
 */
function FoldControls({ fold, onFold }: { fold: FoldChoice; onFold(change: Partial<FoldChoice>): void }) {
  return (
    <span className="across fold-controls">
      <span className="said">Unchanged code</span>
      <Segments
        label="Unchanged code"
        value={fold.fold ? "fold" : "show"}
        choices={FOLDS}
        onChange={(choice) => onFold({ fold: choice === "fold" })}
      />
      <label className="across" title="How many lines stay around each change when the code is folded">
        <span className="said">Context</span>
        <select
          className="field"
          value={fold.context}
          onChange={(event) => onFold({ context: Number(event.target.value) })}
        >
          {CONTEXTS.map((lines) => (
            <option key={lines}>{lines}</option>
          ))}
        </select>
      </label>
    </span>
  );
}

/** A button may go with what it did, as there is nothing left to merge: the next message is where one goes on. */
const goOn = (list: HTMLElement | null) =>
  list ? whenGone(list, () => takeOver(list.querySelector("textarea"))) : undefined;

/**
 * How the line over the diff words a file's status, as in "new file vs main".
 */
const COMPARED = { added: "new file", modified: "changed", deleted: "deleted" } as const;

/** The person's review of an agent's work: what changed on the left, one file's change on the right. */
export function ChangesView(props: ChangesViewProps) {
  const { agentId, agentName, repo, workDone, working, own, place, onActed, onJump, onOpenChat } = props;
  // Tested against undefined, as a place with an empty branch, before the first commit, is still a
  // place.
  const inPlace = place !== undefined;
  const { error, run, follow } = useErrors();
  const root = useRef<HTMLDivElement>(null);
  // One text that differs when either part does: "4 main" becomes "5 main" after work, or "4 dev"
  // after a switch of branch.
  const moved = `${workDone} ${place?.branch}`;
  const [work, refresh] = useWork({ agentId, repo, inPlace, moved, working, view: root, follow });
  const { changes, status, commits } = work;

  // The start of each key below, so every pair of agent and repository has its own mode, path,
  // commit and filters.
  const here = `${agentId} ${repo ?? ""}`;
  // An agent in place has no base to compare with, so it starts at the uncommitted changes.
  const [mode, setMode] = useLeft<Mode>(`${here} mode`, inPlace ? "dirty" : "branch");
  const [path, setPath] = useLeft<string | undefined>(`${here} path`, undefined);
  const [commit, setCommit] = useLeft<string | undefined>(`${here} commit`, undefined);
  const [narrowed, setNarrowed] = useLeft<Narrowed>(`${here} narrowed`, { kind: "all", search: "" });
  // Anything else in memory, or nothing, means the tree.
  const [view, setView] = useState<ListForm>(() => (recall(VIEW_KEY) === "list" ? "list" : "tree"));
  const folds = useFolds(here);
  const [fold, chooseFold] = useFold();
  const side = useSideWidth();
  // The same function as long as the agent is the same, so the picker sees no new loader at each
  // drawing.
  const loadBranches = useCallback(() => qm.code.branches(agentId), [agentId]);
  const pair = useDiff({ agentId, repo, mode, path, commit }, work, follow);
  // Paths in the lists count from the repository, and this makes them count from the agent's
  // folder: with the repository "api", "src/a.ts" becomes "api/src/a.ts". The memo keeps the
  // context's value the same until the repository changes, which spares its readers a new drawing.
  const outward = useMemo(() => (inside: string) => (repo ? `${repo}/${inside}` : inside), [repo]);

  // A count and not a flag, so that a second Enter on the same file is a change too.
  const [entered, setEntered] = useState(0);
  // Enter leads into the file; a click and the arrows only show it.
  const onEnter = (event: Press) => {
    // The press may come from something inside the row, so the row is looked for upwards. Only
    // rows that stand for a file count.
    const row = (event.target as Element).closest<HTMLElement>(".pick[data-file]");
    if (event.key !== "Enter" || !row) return;
    // On a focused button the browser makes a click of its own from Enter. That is stopped, so
    // that the one below is the only one.
    event.preventDefault();
    row.click();
    // Raised after the click, which has picked the file by then.
    setEntered((times) => times + 1);
  };

  const toggleFold = () => chooseFold({ fold: !fold.fold });
  // Without a list of dependencies, so it is wired anew after each drawing. With an empty list,
  // `toggleFold` would keep the fold of the first drawing, and every press would set the same
  // value.
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      // Asks for the key's place and not its character, as Alt can turn the letter into another
      // sign. Ctrl and the Mac's Command both count.
      const ours = (event.ctrlKey || event.metaKey) && event.altKey && !event.shiftKey && event.code === "KeyU";
      // A press that something else has already handled is left alone.
      if (!ours || event.defaultPrevented) return;
      event.preventDefault();
      toggleFold();
    };
    return listen(window, "keydown", onKey);
  });

  const choose = (next: Mode) => {
    // Choosing the present mode again must not lose the picked file and commit.
    if (next === mode) return;
    setMode(next);
    // A path or commit belongs to the list it was picked in, so neither goes along to the next
    // mode.
    setPath(undefined);
    setCommit(undefined);
    // Declared further down, by `useAct`. That works because `choose` runs on an event, after the
    // drawing is through.
    setNotice("");
  };
  // Both run at once. Without `onActed` the second entry is undefined, which `Promise.all` takes
  // as done.
  const lookAgain = async () => void (await Promise.all([refresh(), onActed?.()]));
  const { act, notice, setNotice, refusal, setRefusal, slow } = useAct({
    place: here,
    agentName,
    root,
    run,
    lookAgain,
  });
  // Another commit has other files, so the path is dropped. Without a hash, no commit is open.
  const openCommit = (hash?: string) => {
    setCommit(hash);
    setPath(undefined);
  };

  const shared = { agentId, repo, path, onPick: setPath, view, run, act };
  // Stands under the list in every mode. The error's text is its key: a different message makes a
  // new element, and so `intoSight` is called for it again.
  const said = (
    <div className="said-line" role="status">
      {slow && <p className="cut">Still under way: hooks can take long.</p>}
      {notice && <p className="text-ok code-done">{notice}</p>}
      {error && (
        <div key={error} className="wrong" ref={intoSight}>
          <Said text={error} />
        </div>
      )}
    </div>
  );
  // Nothing can be compared with a branch of another history: the person has to get at the others all the same.
  const stands = changes ?? (error ? own : undefined);
  // Undefined also when the picked file is no longer among the changes; the line over the diff
  // then reads "same as" the base.
  const kind = changes?.files.find((file) => file.path === path)?.status;
  // Undefined means not read yet, and 0 means read and empty. The diff is told that it is empty
  // only for a true 0, not while loading.
  const counts = { branch: changes?.files.length, dirty: status && countOf(status), history: commits };
  // All three texts are made and the mode picks one, so each has to bear values that are missing
  // in the other modes. A hash is cut to seven characters: "abcdef1234" gives "in commit abcdef1".
  const compared = {
    dirty: "uncommitted",
    history: `in commit ${commit?.slice(0, 7)}`,
    branch: kind ? `${COMPARED[kind]} vs ${changes?.base}` : `same as ${changes?.base ?? "base"}`,
  }[mode];

  return (
    <OutwardContext value={outward}>
      <div ref={root} className="changes" data-reveal-agent={agentId}>
        <header className="across on-branch">
          {place ? (
            <>
              <code className="text-plain medium cut" title={place.branch}>
                {place.branch || "(no commits yet)"}
              </code>
              <span className="tag code-tag" title="This agent has no branch of its own: it works in your folder">
                in your folder
              </span>
            </>
          ) : (
            <code className="text-plain medium cut" title={stands?.branch}>
              {stands?.branch ?? "Loading…"}
            </code>
          )}
          {mode === "branch" && stands && (
            <>
              <span className="text-quiet unwrapped">compared with</span>
              <BasePicker
                value={stands.base}
                label="Compared with"
                load={loadBranches}
                note={`Changes only what ${stands.branch} is compared with, and where Merge and PR go. Git itself is not touched.`}
                onPick={async (name) => {
                  // Awaited first, as a refresh before it is done could still compare with the old
                  // base. The refresh itself is not awaited, so the pick is over without it.
                  await qm.code.setBase(agentId, name);
                  void refresh();
                }}
              />
            </>
          )}
          <IconButton icon="reload" className="small" label="Refresh" onClick={() => void lookAgain()} />
        </header>
        <div ref={goOn} className="stack firm gap-s changes-list" style={side.style} onKeyDown={onEnter}>
          <ViewSwitch mode={mode} onChoose={choose} inPlace={inPlace} counts={counts} />
          {mode === "dirty" && inPlace && (
            <p className="note" role="note">
              {agentName} works straight in this folder, so these are all the uncommitted changes in it, not only{" "}
              {agentName}'s.
            </p>
          )}
          {mode === "branch" && (
            <BranchList
              {...shared}
              changes={changes}
              narrowed={narrowed}
              onNarrow={(change) => setNarrowed((before) => ({ ...before, ...change }))}
              folds={folds}
              onView={(next) => {
                // Kept for the next mount and set for this one; the form goes to all three lists,
                // not just this one.
                keep(VIEW_KEY, next);
                setView(next);
              }}
            />
          )}
          {mode === "dirty" && <UncommittedList {...shared} status={status} />}
          {mode === "history" && (changes || inPlace) && (
            <HistoryList
              {...shared}
              base={changes?.base ?? ""}
              inPlace={inPlace}
              startedBy={agentName}
              branchTotal={commits}
              tick={work.tick}
              commit={commit}
              onCommit={openCommit}
              follow={follow}
              notice={setNotice}
            />
          )}
          {said}
        </div>
        <SideSizer {...side.sizer} />
        <div className="stack grow changes-diff">
          {path && (
            <header className="ruled across crumb">
              <span className="cut path" title={path} data-reveal={outward(path)}>
                <bdi>{path}</bdi>
              </span>
              <span className="cut said">· {compared}</span>
              <FoldControls fold={fold} onFold={chooseFold} />
            </header>
          )}
          <DiffView
            place={`${here} ${mode} ${commit ?? ""}`}
            {...{ agentId, agentName, entered, fold }}
            path={path}
            empty={counts[mode] === 0}
            pair={pair}
            onToggleFold={toggleFold}
          />
          {/* A hook's many lines have their width here, and lift no button of the list under the pointer. */}
          <div className="refusal" role="status">
            {refusal && (
              <div className="across wrong">
                <div className="grow">
                  <Said text={refusal} />
                </div>
                <IconButton icon="cross" className="small at-end" label="Close" onClick={() => setRefusal("")} />
              </div>
            )}
          </div>
          <ContextTray agentId={agentId} onJump={onJump} onOpenChat={onOpenChat} />
        </div>
      </div>
    </OutwardContext>
  );
}
