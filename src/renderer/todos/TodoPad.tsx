/*
 * Draws a checklist for quick typing and turns its rows into board tasks in one go. The rows live
 * in usePad; every change here builds a whole new array and hands it over, which also clears the
 * status line. Typing, keys, pasted lines and text sent in through usePlace all end in that same
 * change, mostly by way of edit, which then moves the focus. Making and undoing go through run
 * instead, and the list is inert while busy is set.
 */
import { type ClipboardEvent, type KeyboardEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { INBOX } from "../../shared/todos/lists";
import { withoutMarks } from "../../shared/todos/pad";
import { counted } from "../../shared/words";
import { Button, LinkButton, MainButton } from "../ui/Controls";
import { IconButton, OutlineIcon } from "../ui/Icons";
import { focusOn, openAndFocus, takeOver, usePlace } from "../ui/keyboard";
import { qm } from "../ui/qm";
import { ListMenu } from "./ListMenu";
import { isBlank, newRow, type Row, usePad } from "./usePad";
import "./pad.css";

interface TodoPadProps {
  folder: string;
  /** The board's lists. */
  lists: readonly string[];
  onShowBoard(): void;
  onError(message: string): void;
}

/** A checklist to type quickly, whose rows become tasks all at once. */
export function TodoPad({ folder, lists, onShowBoard, onError }: TodoPadProps) {
  const pad = usePad(folder, lists, onError);
  const { rows, busy, run } = pad;
  const [status, setStatus] = useState("");
  const list = useRef<HTMLUListElement>(null);
  // Looks in the drawn list, not in the state, so a new row is found only once it has been
  // rendered. Negative places count from the end: -1 is the last title field. The result is
  // undefined when there is no such field.
  const titleAt = (at: number) => [...(list.current?.querySelectorAll<HTMLElement>(".pad-title") ?? [])].at(at);
  // The status tells of the last make or undo, so it goes as soon as the rows change, and the link
  // to the board goes with it.
  const change = (next: readonly Row[]) => {
    setStatus("");
    pad.change(next);
  };
  // The place counts in the rows after the change. It is handed on as a function because the field
  // to focus may not exist until the change is drawn.
  const edit = (next: readonly Row[], to: number) =>
    openAndFocus(
      () => change(next),
      () => titleAt(to),
    );
  // While rows are still undefined, isReady is false. The write below counts on that, since it
  // reads rows without a check.
  usePlace(true, {
    name: "scratch pad",
    picked: true,
    isReady: rows !== undefined,
    view: () => list.current,
    field: () => titleAt(-1),
    write(text) {
      // Line breaks in a row count as one, and blanks at the start are dropped. "milk\neggs" gives
      // two titles; "milk\n" gives "milk" and an empty one.
      const typed = text.trimStart().split(/\n+/);
      // The last row is replaced by the typed ones, not kept beside them.
      const next = [...rows!.slice(0, -1), ...typed.map((title) => newRow({ title }))];
      // The last line goes on, unless Enter ended it.
      queueMicrotask(() => edit(next, typed.at(-1) ? -2 : -1));
    },
  });
  // Blank rows make no tasks, so they don't count. At 0, also before the rows have loaded, the
  // main button is disabled.
  const count = rows?.filter((row) => !isBlank(row)).length ?? 0;

  const make = async () => {
    const made = await run(qm.todos.padMake);
    // Without a result the status and the focus stay as they are. A result of 0 is not the same
    // and goes on.
    if (made === undefined) return;
    // The new state has to be in the DOM before the next line, because titleAt searches the drawn
    // fields.
    flushSync(() => setStatus(`Made ${counted(made, "task")}. They are on the board.`));
    takeOver(titleAt(-1));
  };
  const undo = async () => {
    const back = await run(qm.todos.padUndo);
    if (back === undefined) return;
    setStatus(
      back > 0
        ? `Took back ${counted(back, "task")}; they are in the pad again.`
        : "Nothing to take back (a task someone started on stays).",
    );
  };

  return (
    <section className="tall stack todo-pad" aria-label="Scratch pad">
      <ul className="scrolls" ref={list} inert={busy}>
        {rows?.map((row, at) => (
          <PadLine
            key={row.id}
            row={row}
            at={at}
            isLast={at === rows.length - 1 && isBlank(row)}
            lists={lists}
            onChange={(changes) => change(rows.with(at, { ...row, ...changes }))}
            onRemove={() => edit(rows.toSpliced(at, 1), at)}
            onKeyDown={(event) => onKey(event, rows, at, edit)}
            onPaste={(event) => onPaste(event, rows, at, edit)}
          />
        ))}
      </ul>
      <footer className="room-foot">
        <MainButton disabled={busy || count === 0} onClick={() => void make()}>
          Make {counted(count, "task")}
        </MainButton>
        <Button disabled={busy} onClick={() => void undo()}>
          Undo last
        </Button>
        <span role="status">{status}</span>
        {status && <LinkButton onClick={onShowBoard}>Show the board</LinkButton>}
        <span className="fill note cut hint">
          Enter adds a row · Backspace on an empty row removes it · paste many lines at once
        </span>
      </footer>
    </section>
  );
}

/**
 * Takes the complete next rows, not a difference, and the place in them whose title gets the
 * focus.
 */
type Edit = (rows: readonly Row[], to: number) => void;

/**
 * Moves between rows, adds them and removes them. Keys that match no case, Enter on a blank row
 * among them, return early and keep what the input does with them by default.
 */
function onKey(event: KeyboardEvent<HTMLInputElement>, rows: readonly Row[], at: number, edit: Edit): void {
  // Each row draws exactly one title field, so a field's place here is the place of its row.
  const fields = event.currentTarget.closest("ul")!.querySelectorAll<HTMLElement>(".pad-title");
  const next = rows[at + 1];
  const blank = isBlank(rows[at]!);
  // A blank row right below is used again, so Enter doesn't pile up empty rows. Only otherwise is
  // a new one put in at the next place.
  if (event.key === "Enter" && !blank && next && isBlank(next)) focusOn(fields[at + 1]);
  else if (event.key === "Enter" && !blank) edit(rows.toSpliced(at + 1, 0, newRow()), at + 1);
  else if (event.key === "Backspace" && !event.currentTarget.value && rows.length > 1) {
    // The focus goes to the row above. For the first row, at - 1 would be -1, which titleAt takes
    // as the last field, so it is held at 0.
    edit(rows.toSpliced(at, 1), Math.max(0, at - 1));
  } else if (event.key === "ArrowDown" && next) focusOn(fields[at + 1]);
  else if (event.key === "ArrowUp" && at > 0) focusOn(fields[at - 1]);
  else return;
  event.preventDefault();
}

/** Many lines are as many rows. */
function onPaste(event: ClipboardEvent<HTMLInputElement>, rows: readonly Row[], at: number, edit: Edit): void {
  const text = event.clipboardData.getData("text/plain");
  // One line, even with a line break at its end, is left to the input's own paste.
  if (!text.trim().includes("\n")) return;
  event.preventDefault();
  // Lines that are empty once withoutMarks is through with them make no row. If none are left,
  // first is undefined and the title below is just the old one.
  const [first, ...more] = text.split("\n").map(withoutMarks).filter(Boolean);
  const row = rows[at]!;
  // The first line joins the end of the title that is there, with one space between. Filtering
  // leaves out an empty side, so a blank row gets no space in front.
  const title = [row.title.trimEnd(), first].filter(Boolean).join(" ");
  const added = more.map((each) => newRow({ title: each }));
  // With "Buy" in row 2 and the lines milk, eggs and bread, row 2 becomes "Buy milk", two rows
  // follow, and the focus goes to 2 + 2 = 4, the last one added.
  edit(rows.toSpliced(at, 1, { ...row, title }, ...added), at + added.length);
}

interface PadLineProps {
  row: Row;
  at: number;
  /** The blank one to type into. */
  isLast: boolean;
  lists: readonly string[];
  onChange(changes: Partial<Row>): void;
  onRemove(): void;
  onKeyDown(event: KeyboardEvent<HTMLInputElement>): void;
  onPaste(event: ClipboardEvent<HTMLInputElement>): void;
}

function PadLine({ row, at, isLast, lists, onChange, onRemove, onKeyDown, onPaste }: PadLineProps) {
  // A row without a list belongs to INBOX. Picking INBOX in the menu stores undefined again, so
  // there is one form for it, and the "none" class depends on that.
  const { title, list = INBOX, done } = row;
  return (
    <li className="across">
      <span className="check">
        <input
          type="checkbox"
          aria-label={isBlank(row) ? "Finished" : `Finished: ${title}`}
          disabled={isLast}
          checked={done}
          onChange={() => onChange({ done: !done })}
        />
      </span>
      <input
        className="grow pad-title"
        aria-label={isLast ? "New pad task" : `Pad task ${at + 1}`}
        placeholder={isLast ? "Type a task, then Enter" : undefined}
        spellCheck={false}
        value={title}
        onChange={(event) => onChange({ title: event.target.value })}
        onKeyDown={onKeyDown}
        onPaste={onPaste}
      />
      {!isLast && (
        <>
          <ListMenu
            label={`List for ${title}: ${list}`}
            menu={`Lists for ${title}`}
            field="New list name for this task"
            className={`pad-list ${row.list ? "" : "none"}`}
            place="end"
            lists={[INBOX, ...lists.filter((each) => each !== INBOX)]}
            current={list}
            onPick={(picked) => onChange({ list: picked === INBOX ? undefined : picked })}
          >
            <span className="cut">{list}</span>
            <OutlineIcon name="chevron" size={12} />
          </ListMenu>
          <IconButton icon="cross" className="small" label={`Remove ${title}`} onClick={onRemove} />
        </>
      )}
    </li>
  );
}
