/*
 * Draws one list in full: a head with its name, count and menu, then the open tasks, a field for
 * new ones, and the finished tasks when unfolded. Adding, placing, folding and picking are passed
 * up to the caller, while renaming and deleting are sent from the head through useChange. Only the
 * open rows are placed, so only their positions count for dropping.
 */
import { useContext, useEffect, useRef, useState } from "react";
import { grouped } from "../../../shared/amounts";
import type { Todo } from "../../../shared/todos/board";
import { counted } from "../../../shared/words";
import { AskContext } from "../../ui/AskContext";
import { OutlineIcon } from "../../ui/Icons";
import { withKeyboard } from "../../ui/keyboard";
import { List } from "../../ui/List";
import { MenuButton } from "../../ui/Popup";
import { useChange } from "../change";
import { FieldButton } from "../FieldButton";
import { droppingOn } from "./dragging";
import { Rows, type RowsProps } from "./Rows";

interface BoardListProps extends Omit<RowsProps, "todos" | "placed"> {
  name: string;
  open: readonly Todo[];
  finished: readonly Todo[];
  /** All its tasks, whatever the filter: finished ones and parts, too. */
  total: number;
  /** Its finished tasks show. */
  unfolded: boolean;
  onFold(): void;
  onPickList(ids: readonly string[]): void;
  onPlace(id: string, place: number): void;
  onAdd(title: string): void;
  /** It was just named: its first task is typed next. */
  begins?: { id: string };
}

/** One list of the board, drawn in full. */
export function BoardList(props: BoardListProps) {
  // What remains in rows goes unchanged to both sets of tasks, so they share the picked ones, the
  // opened one and the actions.
  const { name, open, finished, total, unfolded, onFold, onPickList, onPlace, onAdd, begins, ...rows } = props;
  // A drop on the list itself means the end: with 4 open rows at places 0 to 3, the task gets
  // place 4.
  return (
    <section
      className="stack todo-list"
      role="listitem"
      aria-label={name}
      data-list={name}
      {...droppingOn(open.length, onPlace)}
    >
      <Head name={name} open={open} total={total} picked={rows.picked} onPickList={onPickList} />
      <div className="scrolls stack tasks-of fade-below">
        <List label={`Tasks in ${name}`}>
          <Rows {...rows} todos={open} placed />
        </List>
        <FieldButton label={`New task in ${name}`} placeholder="Task title" onEnter={onAdd} many opens={begins}>
          Add a task
        </FieldButton>
        {finished.length > 0 && (
          <button type="button" className="filter" aria-expanded={unfolded} onClick={onFold}>
            <OutlineIcon name="chevron" size={12} />
            Done ({grouped(finished.length)})
          </button>
        )}
        {unfolded && finished.length > 0 && (
          <List label={`Finished in ${name}`}>
            <Rows {...rows} todos={finished} />
          </List>
        )}
      </div>
    </section>
  );
}

type HeadProps = Pick<BoardListProps, "name" | "open" | "total" | "picked" | "onPickList">;

function Head({ name, open, total, picked, onPickList }: HeadProps) {
  const ask = useContext(AskContext);
  const change = useChange();
  const [renaming, setRenaming] = useState(false);

  // An empty list goes without a question. The question counts total and not the open rows, so a
  // list that shows nothing open but holds 12 finished tasks still asks about 12.
  const remove = async () => {
    const sure =
      total === 0 ||
      (await ask({
        title: `Delete ${name} and its ${counted(total, "task")}?`,
        body: "This cannot be undone.",
        confirm: "Delete list",
        danger: true,
      }));
    if (sure) void change(({ removeList }, folder) => removeList(folder, name));
  };

  return (
    <header>
      {renaming ? (
        <input
          ref={withKeyboard}
          className="field one-line"
          aria-label={`Rename ${name}`}
          defaultValue={name}
          onFocus={({ target }) => target.select()}
          onBlur={() => setRenaming(false)}
          onKeyDown={(event) => {
            // Other keys are typed into the field as usual.
            if (event.key !== "Enter" && event.key !== "Escape") return;
            event.preventDefault();
            // The field stands inside the board, which has key handlers of its own; Enter and
            // Escape must not get to them from here.
            event.stopPropagation();
            // The input is uncontrolled, so the typed name is only in the DOM and is read before
            // the field closes.
            const to = event.currentTarget.value;
            // Both keys close the field, but only Enter renames. Leaving the field closes it too,
            // and drops what was typed.
            setRenaming(false);
            if (event.key === "Enter") void change(({ renameList }, folder) => renameList(folder, name, to));
          }}
        />
      ) : (
        <strong className="cut" title={name}>
          {name}
        </strong>
      )}
      <span className="firm faint">{open.length} open</span>
      <span className="across at-end firm end">
        {open.length > 0 && <SelectAll name={name} open={open} picked={picked} onPickList={onPickList} />}
        <MenuButton
          label={`Menu for ${name}`}
          className="icon-btn small"
          place="end"
          entries={[
            { label: "Rename list", onPick: () => setRenaming(true) },
            { label: "Delete list", bad: true, onPick: () => void remove() },
          ]}
        >
          <span aria-hidden="true">⋯</span>
        </MenuButton>
      </span>
    </header>
  );
}

/**
 * Stands for the open rows that are shown. A click passes on all their ids whether the box was
 * ticked or not, so what happens to them is up to onPickList.
 */
function SelectAll({ name, open, picked, onPickList }: Omit<HeadProps, "total">) {
  const box = useRef<HTMLInputElement>(null);
  // Picked tasks of other lists are in the same set, so only those in this list are counted.
  const count = open.filter(({ id }) => picked.has(id)).length;
  // Head draws this only when something is open; for an empty list 0 === 0 would tick the box.
  const all = count === open.length;
  useEffect(() => {
    // The half-ticked look is a property of the DOM element with no JSX attribute, so it is set
    // after drawing. With 2 of 5 picked it is on; with 0 or 5 it is off.
    box.current!.indeterminate = count > 0 && !all;
  }, [count, all]);
  return (
    <input
      ref={box}
      type="checkbox"
      className="pick-box"
      aria-label={`Select all in ${name}`}
      data-hint={`Select all ${open.length} open in ${name}`}
      checked={all}
      onChange={() => onPickList(open.map(({ id }) => id))}
    />
  );
}
