/*
 * Lists commits page by page, narrowed by scope and search text, or shows one opened commit in
 * place of the list. Typed text settles first, then a hook asks for the first page; the rows are
 * drawn from that page, and a button at the end appends the next batch to it. Which commit is open
 * is the caller's state: a click reports the hash, and the hash comes back as a prop. The hooks
 * run whether or not a commit is open, so scope, search text and loaded commits outlast a visit to
 * one.
 */
import { useEffect, useRef, useState } from "react";
import { grouped } from "../../../shared/amounts";
import type { CommitEntry, HistoryPage } from "../../../shared/code";
import { agoLabel } from "../../../shared/times";
import { counted } from "../../../shared/words";
import { type Choice, QuietButton, SearchField, Segments } from "../../ui/Controls";
import { fullMoment } from "../../ui/days";
import { takeOver } from "../../ui/keyboard";
import { qm } from "../../ui/qm";
import type { Follow } from "../useErrors";
import { CommitView, type CommitViewProps } from "./CommitView";
import { hireDividers } from "./hired";

/**
 * Size of the first page and of each older batch alike.
 */
const PAGE = 50;
const PAUSE_MS = 250;

interface HistoryListProps
  extends Pick<CommitViewProps, "agentId" | "repo" | "onCommit" | "path" | "onPick" | "view" | "run" | "notice"> {
  /** Empty for an agent in place. */
  base: string;
  /**
   * Hides the scope switch, so the scope stays "branch", and leaves out the words that name the
   * base.
   */
  inPlace: boolean;
  startedBy: string;
  /** The commits since the base, once they were counted. */
  branchTotal?: number;
  /** Another value reads the first page again. */
  tick: number;
  /** The open commit's hash. */
  commit?: string;
  follow: Follow;
}

type Scope = "branch" | "all";

/** The text once the typing rests. */
function useSettled(text: string): string {
  const [settled, setSettled] = useState(text);
  // Each change of the text cancels the timer before it fires: keys at 0, 100 and 200 ms give one
  // update, at 450 ms.
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return settled;
}

/** The loaded commits, and the way to older ones. Of answers that overtake each other the latest question's counts. */
function useHistory(props: HistoryListProps, scope: Scope, search: string) {
  const { agentId, repo, tick, run, follow } = props;
  const [page, setPage] = useState<HistoryPage>();
  // Number of the latest question for a first page; an answer with a lower number is dropped.
  const asked = useRef(0);
  // Scope, search and answer of the first page now shown, as one string. It tells whether a new
  // answer brings news, and it stands for the page's identity while an older batch is on its way.
  const first = useRef("");

  // biome-ignore lint/correctness/useExhaustiveDependencies: every tick asks again
  useEffect(() => {
    const mine = ++asked.current;
    void follow("history", async () => {
      const answer = await qm.code.log(agentId, { scope, search, limit: PAGE }, repo);
      if (mine !== asked.current) return;
      // Whoever reads older commits keeps them while nothing new comes.
      const text = JSON.stringify([scope, search, answer]);
      // A differing answer replaces the whole list, appended batches included. An equal one leaves
      // the state alone, so 150 loaded commits stay 150.
      if (text !== first.current) setPage(answer);
      first.current = text;
    });
  }, [agentId, repo, scope, search, tick, follow]);

  const older = () =>
    run(async () => {
      // Both values are taken before the wait, so that the update below can tell whether the list
      // is still the one it was asked for.
      const mine = first.current;
      // The button that calls this shows only when the page has more, so a page is there. With 50
      // commits loaded the next batch skips 50 and makes it 100 at most.
      const skip = page!.commits.length;
      const next = await qm.code.log(agentId, { scope, search, limit: PAGE, skip }, repo);
      // Another first page that came meanwhile doesn't end where this one begins, nor do two presses add the same twice.
      setPage((before) =>
        before && mine === first.current && before.commits.length === skip
          ? { ...before, commits: [...before.commits, ...next.commits], more: next.more }
          : before,
      );
    });
  return { page, older };
}

function CommitRow({ ref, commit, onOpen }: { ref?: typeof takeOver; commit: CommitEntry; onOpen(): void }) {
  const { hash, short, subject, author, at, files, added, deleted, head, local } = commit;
  return (
    <button
      ref={ref}
      type="button"
      className="lifts commit-row"
      data-head={head || undefined}
      title={`${hash}\n${fullMoment(at)}`}
      onClick={onOpen}
    >
      <span className="knot" aria-hidden="true" />
      <span className="subject cut">{subject}</span>
      <span className="commit-tags">
        {head && <span className="tag code-tag">HEAD</span>}
        {local && (
          <span className="tag code-tag local" title="Not pushed yet">
            LOCAL
          </span>
        )}
      </span>
      <small>
        <code>{short}</code>
        <span className="cut">{author}</span>
        <span className="age"> · {agoLabel(at, Date.now())}</span>
        <span className="at-end firm nums sizes">
          <span>{counted(files, "file")}</span>
          <span className="text-ok added">+{added}</span>
          <span className="text-bad deleted">−{deleted}</span>
        </span>
      </small>
    </button>
  );
}

/** A branch's commits, newest first; one of them can be opened. */
export function HistoryList(props: HistoryListProps) {
  const { base, inPlace, startedBy, branchTotal, commit, onCommit } = props;
  const [scope, setScope] = useState<Scope>("branch");
  const [text, setText] = useState("");
  const search = useSettled(text.trim());
  const { page, older } = useHistory(props, scope, search);
  const loaded = page?.commits;
  // The commit that was open last. It is kept after the commit closes, so the returning list can
  // hand that row to takeOver.
  const left = useRef(commit);
  if (commit) left.current = commit;

  // This return has to stay below the hooks, since React needs the same hooks in each render. The
  // key gives every commit a fresh view, and the row is undefined when the commit isn't among the
  // loaded ones.
  if (commit)
    return <CommitView {...props} key={commit} hash={commit} row={loaded?.find((one) => one.hash === commit)} />;

  // True when the list isn't bounded by a base: then neither the empty text nor the last row
  // mentions one.
  const whole = inPlace || scope === "all";
  // Dividers match the commits by index and compare neighbours, which search results no longer
  // are.
  const dividers = page && !search ? hireDividers(page, startedBy) : [];
  const scopes: Choice<Scope>[] = [
    {
      value: "branch",
      label: <span className="cut">{`Since ${base}${branchTotal === undefined ? "" : ` · ${branchTotal}`}`}</span>,
      hint: `Only the commits since this branch left ${base}`,
    },
    { value: "all", label: "All", hint: "Every commit that leads to this branch" },
  ];
  const none = search ? "No commit matches." : whole ? "No commits." : `No commits since ${base} yet.`;
  // With a total of 120 and 50 loaded this reads " (70 more)"; without a total, or with 0, it is
  // empty.
  const rest = page?.total ? ` (${grouped(page.total - page.commits.length)} more)` : "";

  return (
    <>
      {!inPlace && (
        <Segments label="Which commits" value={scope} choices={scopes} onChange={(next) => setScope(next)} />
      )}
      <SearchField
        label="Search commits"
        placeholder="Search message, author or hash…"
        value={text}
        onChange={setText}
      />
      <ol className="commits fade-below" aria-label="Commits">
        {loaded?.map((one, at) => (
          <li key={one.hash}>
            {dividers[at] && <p className="across note hired">{dividers[at]}</p>}
            <CommitRow
              ref={one.hash === left.current ? takeOver : undefined}
              commit={one}
              onOpen={() => onCommit(one.hash)}
            />
          </li>
        ))}
        {!whole && !search && page && !page.more && page.commits.length > 0 && (
          <li className="across note roots">
            branch starts here · <code>{base}</code>
          </li>
        )}
        {loaded?.length === 0 && <li className="nothing">{none}</li>}
        {page?.isCut && !page.more && (
          <li className="nothing">These are the newest of many that match: a longer search finds older ones.</li>
        )}
        {page?.more && (
          <li>
            <QuietButton onClick={() => void older()}>Show older commits{rest}</QuietButton>
          </li>
        )}
      </ol>
    </>
  );
}
