/*
 * Draws an agent's changes and files under two tabs. For an agent that works in a folder directly,
 * it first finds out whether that folder is a repository or holds some, and that decides the
 * drawing: the files alone where there is no repository, an empty busy section while the answer is
 * out, else the tabs. Files to open come from the `openFile` prop or from a jump in the changes,
 * and both end in the one `request` that the files view is given.
 */
import { useEffect, useState } from "react";
import type { AgentPlace, ChildRepo } from "../../shared/code";
import { moveFocus } from "../ui/arrowKeys";
import { keep, recall } from "../ui/memory";
import { oneAtATime } from "../ui/oneAtATime";
import { qm } from "../ui/qm";
import { listen } from "../ui/together";
import { ChangesView, type ChangesViewProps } from "./changes/ChangesView";
import { FilesView } from "./files/FilesView";
import type { CodeTab, OpenFile } from "./openFile";
import { RepoStrip } from "./RepoStrip";
import { pickRepo } from "./repos";
import { useLeft } from "./useLeft";
import "./code.css";
import "./changes.css";
import "./history.css";
import "./text.css";
import "./files.css";

interface CodePanelProps
  extends Pick<ChangesViewProps, "agentId" | "agentName" | "workDone" | "working" | "own" | "onOpenChat"> {
  /** The folder of an agent that works in it directly, without a branch. */
  inPlace?: { path: string };
  /**
   * A new object is a new request, even for the same path: the effect in `CodePanel` compares it
   * by identity.
   */
  openFile?: OpenFile;
}

/** Where an agent without a branch works: the folder's own repository, or those right inside it. */
function usePlace(agentId: string, inPlace: boolean, workDone: number) {
  const [place, setPlace] = useState<AgentPlace>();
  const [repos, setRepos] = useState<ChildRepo[]>();
  const [look] = useState(() =>
    oneAtATime(async () => {
      // A failed call becomes undefined, so the last known place stays. When the first look fails,
      // the folder counts as one without git, which lets the waiting end.
      const now = await qm.code.place(agentId).catch(() => undefined);
      setPlace((before) => now ?? before ?? { git: false, branch: "" });
      if (now?.git) return;
      const inside = await qm.code.repos(agentId).catch(() => undefined);
      // The same fallback as for the place: an earlier list stays, and a first failure gives the
      // empty list, which the panel draws as a folder without a repository.
      setRepos((before) => inside ?? before ?? []);
    }),
  );

  // The agent's work may have changed it, or the person, in a terminal.
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was done is the reason to look
  useEffect(() => {
    if (!inPlace) return;
    void look();
    const onFocus = () => void look();
    return listen(window, "focus", onFocus);
  }, [inPlace, look, workDone]);

  // Compared with false, as an undefined place means "not known yet" and must not pass for a
  // folder without git.
  const plain = place?.git === false;
  // Repositories found earlier are held back once the folder is one itself, as after `git init`.
  // Waiting needs both answers where there is no git: with `{ git: false }` and no list yet it is
  // true, with an empty list it is false.
  return { place, repos: plain ? repos : undefined, waiting: inPlace && (!place || (plain && !repos)), look };
}

const TABS: readonly [CodeTab, string][] = [
  ["changes", "Changes"],
  ["files", "Files"],
];

/** An agent's changes and files. */
export function CodePanel(props: CodePanelProps) {
  const { agentId, agentName, workDone, working, own, inPlace, openFile, onOpenChat } = props;
  const { place, repos, waiting, look } = usePlace(agentId, inPlace !== undefined, workDone);
  const [remembered, setRemembered] = useState(() => recall(`qm.repo.${agentId}`));
  const [tab, setTab] = useLeft<CodeTab>(`${agentId} tab`, "changes", openFile && (openFile.tab ?? "files"));
  const [request, setRequest] = useState(openFile);

  // When the prop goes back to undefined, the tab and the last request stay as they are.
  useEffect(() => {
    if (!openFile) return;
    setTab(openFile.tab ?? "files");
    setRequest(openFile);
  }, [openFile, setTab]);

  const files = <FilesView {...{ agentId, agentName, workDone, working, onOpenChat }} openFile={request} />;
  if (repos?.length === 0)
    return (
      <section className="stack tall code-panel">
        <p className="code-plain" role="note" aria-label="No git worktree">
          <b>{agentName} works directly in this folder</b> · not a git repository, so no changes to show. Run{" "}
          <code>git init</code> to track them.
        </p>
        {files}
      </section>
    );
  if (waiting) return <section className="stack tall code-panel" aria-busy="true" />;

  // Undefined unless the folder holds repositories. Its name is also the key of `ChangesView`, so
  // another pick mounts that view anew instead of carrying its state over.
  const repo = repos && pickRepo(repos, remembered);
  const choose = (next: CodeTab) => {
    setTab(next);
    // What was asked for has been shown: coming back must not open it again.
    setRequest(undefined);
  };
  return (
    <section className="stack tall code-panel">
      <div className="code-tabs" role="tablist" aria-label="Code" onKeyDown={(event) => moveFocus(event, "[role=tab]")}>
        {TABS.map(([id, label]) => (
          <button
            key={id}
            type="button"
            role="tab"
            className="text-s text-quiet medium brightens"
            aria-selected={tab === id}
            tabIndex={tab === id ? 0 : -1}
            onClick={() => choose(id)}
          >
            {label}
          </button>
        ))}
      </div>
      {tab === "changes" && repos && repo && (
        <RepoStrip
          repos={repos}
          picked={repo.name}
          onPick={(name) => {
            // The state redraws the strip now; the kept name is what a later mount starts from.
            setRemembered(name);
            keep(`qm.repo.${agentId}`, name);
          }}
        />
      )}
      {tab === "changes" ? (
        <ChangesView
          key={repo?.name}
          {...{ agentId, agentName, workDone, working, onOpenChat }}
          repo={repo?.name}
          own={own}
          place={inPlace && (repo ?? place)}
          onActed={inPlace && look}
          onJump={({ path, ...range }) => {
            // The rest of the jump is the range: `{ path, from: 3, to: 7 }` becomes `{ path,
            // range: { from: 3, to: 7 } }`.
            setTab("files");
            setRequest({ path, range });
          }}
        />
      ) : (
        files
      )}
    </section>
  );
}
