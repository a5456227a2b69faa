/*
 * Draws one task of the board as a row with its state, maker, labels and parts. All it shows is
 * worked out from the task and the props; clicks go up through the RowActions, with the task's id.
 * The opened task may be the row's own or one of its parts, and openId tells which, so the row can
 * mark itself, mark the part and scroll into sight.
 */
import { type MouseEvent, memo, useEffect, useRef } from "react";
import type { Todo, TodoLabel } from "../../../shared/todos/board";
import { useAsk } from "../../state/attention";
import { Ago } from "../../ui/Ago";
import { PickBox } from "../../ui/List";
import { Doing } from "../Doing";
import { colorOf, LabelChip } from "../labels/LabelChip";
import { Tick } from "../Tick";
import { autoClosed, isDone, progressOf } from "../todoView";
import { Who } from "../Who";

/** What the rows of the board can do; the same functions as long as the window stands. */
export interface RowActions {
  /** Opens a task, or closes it when it is the opened one. */
  onToggle(id: string): void;
  onOpen(id: string): void;
  /**
   * With range set, the pick came with Shift held.
   */
  onPick(id: string, range: boolean): void;
}

interface TaskRowProps extends RowActions {
  todo: Todo;
  parts?: readonly Todo[];
  labels?: readonly TodoLabel[];
  /** The opened task, when it is this one or one of its parts. */
  openId?: string;
  picked: boolean;
  /** Where it stands among the open rows of its list. */
  place?: number;
}

/**
 * The keys match the reasons from autoClosed; the texts are shown as a hint on "auto-closed".
 */
const CLOSED = {
  stopped: "The app closed it when the board was opened: the agent had stopped and nobody said it was done",
  turn: "The app closed it when the agent's turn ended: nobody said it was done",
};

/** How the task stands, in words. */
function Standing({ todo }: { todo: Todo }) {
  const { status, needsYou, doneBy, stale } = todo;
  const closed = autoClosed(todo);
  // A finished task shows only how it ended, so needs, blocked and unfinished marks no longer
  // appear. If the app closed it, that takes the place of the name in doneBy.
  if (status === "done") {
    if (closed) return <span title={CLOSED[closed]}>auto-closed</span>;
    return doneBy && <span>done by {doneBy.name}</span>;
  }
  // These marks don't exclude each other: a blocked task that needs the person shows both.
  return (
    <>
      {needsYou && <b className="needs">needs you</b>}
      {status === "doing" && <Doing todo={todo} looks={["doing", "needs"]} />}
      {status === "blocked" && <b className="text-bad">blocked</b>}
      {stale && <b title="The agent's turn ended and it never marked this done or blocked">unfinished</b>}
    </>
  );
}

/**
 * A part's title calls onOpen, not onToggle as the row's own title does.
 */
function Parts({ parts, openId, onOpen }: { parts: readonly Todo[]; openId?: string; onOpen(id: string): void }) {
  const { done, total } = progressOf(parts);
  return (
    <div className="parts">
      <span className="faint">
        {done} of {total} done
      </span>
      <progress max={total} value={done} aria-label={`${done} of ${total} subtasks done`} />
      <ul className="plain">
        {parts.map((part) => (
          <li className="across" key={part.id} data-open={part.id === openId || undefined}>
            <Tick todo={part} />
            <button
              type="button"
              className="cut underlines"
              aria-label={`Open ${part.title}`}
              onClick={() => onOpen(part.id)}
            >
              {part.title}
            </button>
            <span className="faint num">#{part.id}</span>
          </li>
        ))}
      </ul>
    </div>
  );
}

/** A task on the board, with its parts. It can be dragged, ticked, picked and opened. */
export const TaskRow = memo(function TaskRow(props: TaskRowProps) {
  // memo skips a row whose props are all the same by reference. A function or array made anew on
  // each render of the parent would draw every row again.
  const { todo, parts, labels, openId, picked, place, onToggle, onOpen, onPick } = props;
  // The time of the last update shows only from the second history entry on, so a task with a
  // single entry shows just when it was created.
  const { id, title, status, createdBy, createdAt, updatedAt, updatedBy, history } = todo;
  const row = useRef<HTMLElement>(null);
  useEffect(() => {
    // Runs when openId changes, so also when the person goes from one part to another. With
    // "nearest", a row that is fully in sight doesn't move.
    if (openId) row.current!.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [openId]);

  const onClick = (event: MouseEvent) => {
    // Any of the three keys turns the click into a pick, but only Shift asks for a range. A plain
    // click opens or closes the task.
    if (event.shiftKey || event.ctrlKey || event.metaKey) onPick(id, event.shiftKey);
    else onToggle(id);
  };
  // False when a part is the opened one. With part 15 of task 12 open, row 12 still gets
  // data-open, but its own button isn't marked as expanded.
  const isOpen = openId === id;
  // A question from the agent that claimed the task counts only while the task is being worked on.
  const asks = useAsk(todo.claimedBy?.id) !== undefined && status === "doing";
  // The first that fits wins: a question or an unfinished task that needs the person gives
  // "needs", then stale gives "unsaid", then the plain status. A done task with needsYou still set
  // therefore doesn't look as if it waits.
  const look = asks || (todo.needsYou && !isDone(todo)) ? "needs" : todo.stale ? "unsaid" : status;
  return (
    <article
      ref={row}
      className={`lifts task pick-row ${look}`}
      draggable
      data-task={id}
      data-place={place}
      data-open={openId !== undefined || undefined}
      data-picked={picked || undefined}
    >
      <PickBox name={title} picked={picked} onPick={(range) => onPick(id, range)} />
      <Tick todo={todo} />
      <button
        type="button"
        className="list-row"
        aria-label={`Open ${title}`}
        aria-expanded={isOpen}
        aria-current={isOpen || undefined}
        onClick={onClick}
      >
        <strong>{title}</strong>
        <span className="wraps note marks">
          <Standing todo={todo} />
          <Who by={createdBy} />
          <span>
            created <Ago at={createdAt} />
          </span>
          {history.length > 1 && (
            <span>
              updated {updatedBy.name} <Ago at={updatedAt} />
            </span>
          )}
        </span>
        {todo.labels && (
          <span className="wraps todo-labels">
            {todo.labels.map((name) => (
              <LabelChip key={name} name={name} color={colorOf(labels, name)} />
            ))}
          </span>
        )}
      </button>
      {parts && <Parts parts={parts} openId={openId} onOpen={onOpen} />}
    </article>
  );
});
