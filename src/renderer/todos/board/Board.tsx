/*
 * Lays out the lists of a board: active ones in full, quiet ones as tiles, and a quiet one that
 * was expanded in full between the tiles. The useGroups result decides which list is which, and
 * rowsOf supplies the tasks to show, while counts and places that must hold for everything are
 * taken from the whole board. Dragging and the keyboard share one move function. Changes to the
 * board are sent through useChange, and what is drawn comes back in as props.
 */
import { useRef, useState } from "react";
import { grouped } from "../../../shared/amounts";
import type { Todo, TodoBoard } from "../../../shared/todos/board";
import { INBOX, namedList } from "../../../shared/todos/lists";
import { Keys } from "../../ui/Controls";
import { holdKeys, openAndFocus } from "../../ui/keyboard";
import { Empty } from "../../ui/Room";
import { useChange } from "../change";
import { FieldButton } from "../FieldButton";
import { placeAmongAll, todosIn } from "../todoView";
import { BoardList } from "./BoardList";
import { droppingOn, taking } from "./dragging";
import type { RowsProps } from "./Rows";
import { useBoardKeys } from "./useBoardKeys";
import type { useGroups } from "./useGroups";
import "./board.css";

/**
 * The tasks of one list that are to be shown, which can be fewer than the board holds.
 */
export interface ListRows {
  open: readonly Todo[];
  finished: readonly Todo[];
}

interface BoardProps extends Omit<RowsProps, "todos" | "placed"> {
  /** The whole one, whatever the filter. */
  board: TodoBoard;
  rowsOf(list: string): ListRows;
  groups: ReturnType<typeof useGroups>;
  /** The lists whose finished tasks show. */
  unfolded: ReadonlySet<string>;
  onFold(list: string): void;
  onPickList(ids: readonly string[]): void;
}

/** All lists side by side; those with nothing open are tiles at the end. */
export function Board({ board, rowsOf, groups, unfolded, onFold, onPickList, ...rows }: BoardProps) {
  const change = useChange();
  const area = useRef<HTMLDivElement>(null);

  /** A list that the person opened comes into sight, and the keyboard goes there. */
  const comeTo = (name: string) => {
    // Tiles carry data-list too, so the selector asks for a section, which only a list in full
    // has. It must run after that list is drawn, or there is nothing to scroll to. The name is
    // escaped because it may hold quotes or other signs that mean something in a selector.
    const list = area.current!.querySelector(`section[data-list="${CSS.escape(name)}"]`)!;
    list.scrollIntoView({ inline: "nearest" });
    return list.querySelector<HTMLElement>(".tasks-of button");
  };

  /** A list that the person has named, for its first task. */
  const [named, setNamed] = useState<{ id: string; list: string }>();
  // Brings the list up in full, remembers it as the one to begin, and asks for it to be made. If
  // that gives no result, the hold on the keys is ended here, since no first task will follow.
  const nameList = (typed: string) => {
    const list = namedList(typed);
    // The same id goes to holdKeys and, through named and begins, to the button for the new list's
    // first task, which ties the held keys to that field.
    const id = `tasks of ${list}`;
    groups.activate(list);
    const hold = list === INBOX ? undefined : holdKeys(id);
    setNamed({ id, list });
    void change((todos, folder) => todos.addList(folder, list)).then((made) => made || hold?.end());
  };

  // A quiet list that was expanded is no tile, though it still counts among the quiet ones.
  const isTile = (list: string) => groups.quiet.includes(list) && !groups.expanded.has(list);
  // The place counts the open rows that are shown, but the board's order also has those the filter
  // leaves out. placeAmongAll turns one into the other, so the whole board is passed along with
  // the shown rows.
  const move = (id: string, list: string, place: number) => {
    if (isTile(list)) groups.activate(list);
    const index = placeAmongAll(board, list, id, rowsOf(list).open, place);
    void change((todos, folder) => todos.move(folder, id, list, index));
  };
  const keys = useBoardKeys(area, move);

  const whole = (name: string) => (
    <BoardList
      key={name}
      {...rows}
      {...rowsOf(name)}
      name={name}
      total={todosIn(board, name).length}
      unfolded={unfolded.has(name)}
      onFold={() => onFold(name)}
      onPickList={onPickList}
      onPlace={(id, place) => move(id, name, place)}
      begins={named?.list === name ? named : undefined}
      onAdd={(title) => {
        groups.activate(name);
        void change((todos, folder) => todos.add(folder, { title, list: name }));
      }}
    />
  );
  // A tile has no rows to drop between, so a task dropped on it goes to place 0. Its text names
  // open tasks first, finished ones only when none are open, and "empty" when there are neither.
  const tile = (name: string) => {
    const { open, finished } = rowsOf(name);
    // It stays a tile when it gets its first task, but doesn't hide it.
    const holds =
      open.length > 0 ? `${open.length} open` : finished.length > 0 ? `${grouped(finished.length)} done` : "empty";
    return (
      <button
        key={name}
        type="button"
        className="stack ring-in list-tile"
        aria-label={`Open ${name}`}
        data-list={name}
        onClick={() =>
          openAndFocus(
            () => groups.expand(name),
            () => comeTo(name),
          )
        }
        {...droppingOn(0, (id) => move(id, name, 0))}
      >
        <strong>{name}</strong>
        <small>{holds}</small>
      </button>
    );
  };

  // A list that was opened stands in full among the tiles, which go on after it.
  const tiles: { after?: string; names: string[] }[] = [{ names: [] }];
  // Each expanded list starts a new run of tiles after itself. With A, B and C quiet and B
  // expanded, the runs are A alone, then B in full followed by C. The first run is there even
  // without quiet lists, so the button for a new list has a place to stand.
  for (const name of groups.quiet) {
    if (groups.expanded.has(name)) tiles.push({ after: name, names: [] });
    else tiles.at(-1)!.names.push(name);
  }

  // The hooks all stand above this return, as React needs them in the same order on every render.
  if (board.lists.length === 0)
    return (
      <Empty icon="todo" title="Nothing to do yet" action={<NewList className="btn primary" onName={nameList} />}>
        Tasks stand in lists, one for each part of the project. Agents add what is put off; begin with a list of your
        own.
      </Empty>
    );
  // Only the first run of tiles has the caption and only the last has the button; with nothing
  // expanded, both are the same run. The caption counts expanded lists too.
  return (
    <div className="grow stack board-pane">
      <div ref={area} className="board" role="list" aria-label="Todo lists" {...taking} {...keys}>
        {groups.active.map(whole)}
        {tiles.flatMap(({ after, names }, i) => [
          after !== undefined && whole(after),
          <section key={`after ${after}`} className="stack quiet-lists fade-below" role="listitem">
            {i === 0 && groups.quiet.length > 0 && <h3 className="caption">Nothing open · {groups.quiet.length}</h3>}
            {names.map(tile)}
            {i === tiles.length - 1 && <NewList onName={nameList} />}
          </section>,
        ])}
      </div>
      <p className="board-keys note">
        <Keys combo="Arrows" /> go to the next task or list, with <Keys combo="Alt" /> they take the task along
      </p>
    </div>
  );
}

/**
 * Used for the empty board and after the last tiles, with the same handler, so a first list begins
 * like any later one.
 */
const NewList = ({ onName, className }: { onName(name: string): void; className?: string }) => (
  <FieldButton label="New list name" placeholder="List name" className={className} onEnter={onName}>
    New list
  </FieldButton>
);
