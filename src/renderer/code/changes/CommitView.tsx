/*
 * Loads a commit's details through `run` when the agent, hash or repository changes, and keeps the
 * answer in local state. Until it comes, the header makes do with the list's row, if there is one;
 * the body text and the files need the answer itself. Picking a file or going back is handed to
 * the parent through callbacks, so the selection isn't held here.
 */
import { useEffect, useState } from "react";
import type { CommitDetail, CommitEntry } from "../../../shared/code";
import { agoLabel } from "../../../shared/times";
import { counted } from "../../../shared/words";
import { SmallButton } from "../../ui/Controls";
import { fullMoment } from "../../ui/days";
import { qm } from "../../ui/qm";
import type { Run } from "../useErrors";
import { FileList, Files, type ListForm, MARK, useFolds } from "./Files";

export interface CommitViewProps {
  agentId: string;
  repo?: string;
  hash: string;
  /** What the list knows of it, when it is among the loaded ones. */
  row?: CommitEntry;
  /**
   * Called without a hash by the History button, which leaves the commit.
   */
  onCommit(hash?: string): void;
  path?: string;
  onPick(path: string): void;
  view: ListForm;
  /**
   * An effect depends on it, so it must stay the same function between renders: a new one each
   * time would ask for the details again.
   */
  run: Run;
  notice(text: string): void;
}

/** One commit: its message and its files. */
export function CommitView(props: CommitViewProps) {
  const { agentId, repo, hash, row, onCommit, path, onPick, view, run, notice } = props;
  const [detail, setDetail] = useState<CommitDetail>();
  const folds = useFolds(`${agentId} ${hash}`);

  useEffect(() => {
    // Belongs to this one request. The cleanup clears it, so a late answer for an earlier hash
    // can't replace that of a later one.
    let here = true;
    void run(async () => {
      const answer = await qm.code.commitDetail(agentId, hash, repo);
      if (here) setDetail(answer);
    });
    return () => {
      here = false;
    };
  }, [agentId, hash, repo, run]);

  // With neither of them the subject shows as "…", and author and age are left out.
  const known = detail ?? row;
  const files = detail?.files;
  return (
    <>
      <button type="button" className="btn small quiet back" onClick={() => onCommit()}>
        ← History
      </button>
      <header className="stack commit-head">
        <h3>{known?.subject ?? "…"}</h3>
        <small>
          <code>{hash.slice(0, 7)}</code>
          {known && (
            <>
              <span className="cut">{known.author}</span>
              <span className="age" title={fullMoment(known.at)}>
                {" "}
                · {agoLabel(known.at, Date.now())}
              </span>
            </>
          )}
          {row && (
            <span className="at-end firm nums sizes">
              <span className="text-ok added">+{row.added}</span>
              <span className="text-bad deleted">−{row.deleted}</span>
            </span>
          )}
        </small>
        {detail?.body && <p className="text-s text-muted commit-body">{detail.body}</p>}
        <SmallButton
          onClick={() =>
            void run(async () => {
              // Awaited first: when writing to the clipboard fails, the notice is skipped and the
              // error goes to `run`.
              await navigator.clipboard.writeText(hash);
              notice("Copied the commit hash");
            })
          }
        >
          Copy hash
        </SmallButton>
      </header>
      {files && (
        <>
          <p className="wraps note files-summary" role="group" aria-label="Files in this commit">
            <b>{counted(files.length, "file")}</b>
            {(["added", "modified", "deleted"] as const).map((status) => {
              // A status without files gets no mark: three added and one deleted give "A 3" and "D
              // 1".
              const count = files.filter((file) => file.status === status).length;
              return (
                count > 0 && (
                  <span key={status} className="file-mark" data-status={status}>
                    {MARK[status]} {count}
                  </span>
                )
              );
            })}
          </p>
          <FileList label="Files in this commit" form={view} ready>
            <Files group="commit" files={files} form={view} folds={folds} shown={path} onPick={onPick} />
            {files.length === 0 && <p className="nothing">This commit changed no files.</p>}
          </FileList>
        </>
      )}
    </>
  );
}
