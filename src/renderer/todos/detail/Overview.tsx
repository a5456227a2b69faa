/*
 * Shows the main facts of one task and lets the person edit them. Overview puts together a banner
 * on how the task stands, who made it, its parent, its workflow runs, the notes, the "needs you"
 * tick and the messages behind it. Edits go through `change` to the board's `update`, and the new
 * values come back with the next `task`; only the notes have a draft in between. Banner gets the
 * current names by hook and leaves the wording to toldOf, which is a plain function.
 */
import { useMemo, useState } from "react";
import { unwrapPasted } from "../../../shared/pasted";
import { agoRounded } from "../../../shared/times";
import type { Todo, TodoBoard } from "../../../shared/todos/board";
import type { Run } from "../../../shared/workflows/run";
import { useNameNow } from "../../state/agents";
import { close, open } from "../../state/open";
import { GROUP_STANDS, gateTiles, groupKeyOf } from "../../state/runs/tiles";
import { useWaitingRuns } from "../../state/waits";
import { useCtxFor, useWorkflows } from "../../state/workflows";
import { Markdown } from "../../text/markdown/Markdown";
import { Ago } from "../../ui/Ago";
import { Check, LinkButton } from "../../ui/Controls";
import { useChange } from "../change";
import { autoClosed, isDone } from "../todoView";
import { Who } from "../Who";
import { Source } from "./Source";
import { useDraft } from "./useDraft";

interface OverviewProps {
  task: Todo;
  board: TodoBoard;
  /**
   * A task with subtasks gets no "Part of" menu. As PartOf offers only tasks without a parent, the
   * menu can't build a third level.
   */
  hasParts: boolean;
}

export function Overview({ task, board, hasParts }: OverviewProps) {
  const change = useChange();
  const { id, createdBy, createdAt, auto, needsYou, createdLink, doneLink } = task;
  // The draft starts from the unwrapped notes, so a save writes them back in that form.
  const notes = useDraft({
    id,
    text: unwrapPasted(task.notes),
    name: "notes",
    by: task.updatedBy.name,
    // Hands on the promise of `change`, which tells whether the save worked.
    onSave: (text) => change((todos, folder) => todos.update(folder, id, { notes: text })),
  });
  return (
    <>
      <Banner task={task} />
      <dl className="facts">
        <dt>Made by</dt>
        <dd>
          <Who by={createdBy} />
          <span className="faint">
            {" "}
            · <Ago at={createdAt} />
            {auto && " · from your message"}
          </span>
        </dd>
        {!hasParts && <PartOf task={task} board={board} />}
        <Runs id={id} />
      </dl>
      <textarea className="field grow-box" rows={3} aria-label="Task notes" placeholder="Notes" {...notes} />
      <Check
        label={
          <>
            Needs you <span className="faint">(a step only a person can do)</span>
          </>
        }
        checked={needsYou}
        onChange={(on) => void change((todos, folder) => todos.update(folder, id, { needsYou: on }))}
      />
      {createdLink && <Source title="Where it came from" way="Open the message it was made in" link={createdLink} />}
      {isDone(task) && doneLink && (
        <Source title="Where it was finished" way="Open the message it was finished in" link={doneLink} />
      )}
    </>
  );
}

/** `holder` is at the task, `doer` finished it. */
function toldOf(
  task: Todo,
  holder: string,
  doer: string,
): { mark: string; look: string; first: string; second?: string; note?: string } | undefined {
  const { status, stale, doneNote, blockedWhy } = task;
  // A finished task counts from when it was done, or from its last update if that time is missing.
  // Only the two done banners show it.
  const ago = agoRounded(task.doneAt ?? task.updatedAt);
  const closed = autoClosed(task);
  // Empty without a holder, so "Blocked · Ada" becomes plain "Blocked" with no dangling dot.
  const by = holder && ` · ${holder}`;
  // Has to come before the plain done case, which would otherwise take these tasks too and tell
  // them as finished by someone.
  if (status === "done" && closed) {
    const name = doer || "The agent";
    const how = closed === "stopped" ? `${name} had stopped when the board was opened` : `${name}'s turn ended`;
    return {
      mark: "⚙",
      look: "",
      first: `Closed by Quillmoor · ${ago}`,
      second: `${how}, and nobody said it was done.`,
    };
  }
  // With a doer "Ada" this starts "Done by Ada · ", without one "Done · ", each followed by how
  // long ago.
  if (status === "done")
    return { mark: "✓", look: "ok", first: `Done${doer && ` by ${doer}`} · ${ago}`, note: doneNote };
  if (status === "blocked") return { mark: "!", look: "bad", first: `Blocked${by}`, second: blockedWhy };
  // A task in hand whose turn is still running is not stale and falls through to no banner.
  if (status === "doing" && stale)
    return {
      mark: "!",
      look: "",
      first: `Unfinished${by}`,
      second: "Its turn ended without saying done or blocked.",
    };
  return undefined;
}

/** Says how a task ended, or why it doesn't go on. */
function Banner({ task }: { task: Todo }) {
  const { claimedBy, doneBy } = task;
  // Both names are looked up before the early return, even for a task with neither, since hooks
  // must run in the same order at each drawing.
  const holder = useNameNow(claimedBy?.id, claimedBy?.name);
  const told = toldOf(task, holder, useNameNow(doneBy?.id, doneBy?.name));
  if (!told) return null;
  const { mark, look, first, second, note } = told;
  return (
    <div className={`task-banner ${look}`} role="status">
      <span aria-hidden="true">{mark}</span>
      <div>
        <strong className="text-plain">{first}</strong>
        {second && <p>{second}</p>}
        {note && <Markdown text={note} />}
      </div>
    </div>
  );
}

/**
 * Picks the task's parent. The empty choice sends "" as the parent, which is how a task is made to
 * stand alone.
 */
function PartOf({ task, board }: Omit<OverviewProps, "hasParts">) {
  // Pointer or key opens the full choice and leaving the field ends it. Tab is excepted, so that
  // merely passing through by keyboard doesn't build the long menu.
  const change = useChange();
  // The menu may have thousands of lines: all but the chosen one are there only once somebody wants to choose.
  const [choosing, setChoosing] = useState(false);
  // At rest only the present parent is kept, as the select needs an option that matches its value.
  // While choosing, tasks that have a parent themselves are left out, and so is this task, which
  // can't be its own parent.
  const candidates = board.todos.filter(({ id, parent }) =>
    choosing ? !parent && id !== task.id : id === task.parent,
  );
  return (
    <>
      <dt>Part of</dt>
      <dd>
        <select
          className="field"
          aria-label="Part of"
          value={task.parent ?? ""}
          onPointerDown={() => setChoosing(true)}
          onKeyDown={({ key }) => key !== "Tab" && setChoosing(true)}
          onBlur={({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || setChoosing(false)}
          onChange={({ target: { value: parent } }) =>
            void change((todos, folder) => todos.update(folder, task.id, { parent }))
          }
        >
          <option value="">Nothing: it stands alone</option>
          {candidates.map(({ id, title }) => (
            <option key={id} value={id}>
              todo#{id} · {title}
            </option>
          ))}
        </select>
      </dd>
    </>
  );
}

function Runs({ id }: { id: string }) {
  const all = useWorkflows((known) => known.runs);
  const ctxFor = useCtxFor();
  const waiting = useWaitingRuns();
  // Filtered here and remembered, so a new list is made only when the runs or the task change.
  const runs = useMemo(() => all.filter(({ todos }) => todos.includes(id)), [all, id]);
  // Without this a task that no run mentions would get a heading with nothing under it.
  if (runs.length === 0) return null;
  const show = (run: Run) => {
    close("todos");
    open("workflows", { run: run.id });
  };
  return (
    <>
      <dt>{runs.length === 1 ? "Workflow run" : "Workflow runs"}</dt>
      <dd>
        {runs.map((run) => (
          <LinkButton key={run.id} onClick={() => show(run)}>
            {run.workflow?.name ?? "Run"} · {GROUP_STANDS[groupKeyOf(run, gateTiles(run, ctxFor(run)), waiting)]} ↗
          </LinkButton>
        ))}
      </dd>
    </>
  );
}
