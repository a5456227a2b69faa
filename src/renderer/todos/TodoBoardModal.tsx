/*
 * Shows the tasks of one folder and holds what its parts share: the tab, the filter, the opened
 * task, the unfolded lists and the picks. The board comes from the useTodos store, is filtered,
 * split into rows for each list and grouped by useGroups before Board draws it. Edits go through
 * change, which ChangeProvider hands down; nothing here writes to the board directly. The opened
 * task is kept as an id and looked up again on each render, so its detail follows the store.
 */
import { useCallback, useContext, useDeferredValue, useEffect, useMemo, useState } from "react";
import type { BulkOp, TodoBoard } from "../../shared/todos/board";
import { INBOX } from "../../shared/todos/lists";
import { emptyBoard } from "../../shared/todos/tasks";
import { useTodos } from "../state/todos";
import { Wrong } from "../ui/Controls";
import { focusOn } from "../ui/keyboard";
import { Opening } from "../ui/Modal";
import { usePicks } from "../ui/picks";
import { Room } from "../ui/Room";
import { Board, type ListRows } from "./board/Board";
import { BulkBar } from "./board/BulkBar";
import { useGroups } from "./board/useGroups";
import { ChangeProvider, useChanges } from "./change";
import { TodoDetail } from "./detail/TodoDetail";
import { FilterBar, type TodosTab } from "./FilterBar";
import { TidyDialog } from "./TidyDialog";
import { TodoPad } from "./TodoPad";
import { type BoardFilter, filterBoard, isDone, splitList } from "./todoView";
import "./todos.css";

interface TodoBoardModalProps {
  folder: string;
  /** A task that was asked for elsewhere. */
  focusId?: string;
  onClose(): void;
}

/** The lists that show: the inbox only while something is in it. */
function shownLists({ lists, todos }: TodoBoard): string[] {
  // Looks at the whole board, not the filtered tasks, so a filter that matches nothing in the
  // inbox doesn't make it vanish.
  const inbox = todos.some(({ list }) => list === INBOX);
  return lists.filter((list) => inbox || list !== INBOX);
}

/**
 * Makes a new set, since React would not notice a change inside the old one.
 */
const withIn = <T,>(set: ReadonlySet<T>, one: T): ReadonlySet<T> => new Set([...set, one]);

/** A project's tasks, the person's and the agents' alike. */
export function TodoBoardModal({ folder, focusId, onClose }: TodoBoardModalProps) {
  // The store may hold another folder's board. Then this is undefined, the empty board stands in,
  // and Board isn't drawn.
  const known = useTodos((known) => (known.folder === folder ? known.board : undefined));
  const board = known ?? emptyBoard;
  const isWhole = useTodos((known) => known.version !== undefined);
  const parts = useTodos((known) => known.parts);
  const byId = useTodos((known) => known.byId);
  const needs = useTodos((known) => known.needs);
  const loadError = useTodos((known) => known.error);
  const { error, setError, change } = useChanges(folder);
  const [tab, setTab] = useState<TodosTab>("lists");
  const [filter, setFilter] = useState<BoardFilter>({ who: "all", query: "" });
  const [openId, setOpenId] = useState(focusId);
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>(new Set());
  const [tidying, setTidying] = useState(false);

  // Typing goes on while thousands of tasks are searched.
  const query = useDeferredValue(filter.query);
  // Taken apart so that the memo below hangs on the single values. A key typed into the search
  // makes a new filter object, but the tasks are filtered again only when the deferred query
  // follows.
  const { who, label } = filter;
  const shown = useMemo(() => filterBoard(board, { who, query, label }), [board, who, query, label]);
  const lists = useMemo(() => shownLists(board), [board]);
  const rows = useMemo(() => new Map(lists.map((list) => [list, splitList(shown, list)])), [lists, shown]);
  // A list without an entry in the map counts as empty.
  const rowsOf = (list: string): ListRows => rows.get(list) ?? { open: [], finished: [] };
  // As a string it compares by value: two { agent } objects with the same name make the same
  // moment.
  const moment = JSON.stringify([known !== undefined, who, query, tab]);
  // The pad has no lists to group, hence undefined. The count covers open tasks that pass the
  // filter, without finished ones.
  const groups = useGroups(moment, tab === "lists" ? lists : undefined, (list) => rowsOf(list).open.length, isWhole);

  // Becomes undefined when the task leaves the board, which closes the detail though the id is
  // still set.
  const opened = openId === undefined ? undefined : byId.get(openId);
  const { onToggle, onOpen } = useOpening(setOpenId);
  const opening = useContext(Opening);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another opening points at the task again
  useEffect(() => {
    // Without a task asked for, what is open and the tab stay as they are.
    if (!focusId) return;
    setOpenId(focusId);
    setTab("lists");
  }, [focusId, opening]);

  // The row of the opened task comes out of what is folded.
  const row = opened?.parent ? byId.get(opened.parent) : opened;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only once for each task that is opened
  useEffect(() => {
    if (!row) return;
    if (isDone(row)) setUnfolded((all) => withIn(all, row.list));
    if (groups.quiet.includes(row.list)) groups.expand(row.list);
  }, [opened?.id]);

  const closeDetail = () => {
    // The state changes only after this function, so the detail is still in the page when the next
    // lines ask where the keyboard is.
    setOpenId(undefined);
    // Whoever closes it from inside goes on at its row.
    if (row && document.activeElement?.closest(".room-detail"))
      focusOn(document.querySelector<HTMLElement>(`[data-task="${row.id}"] > .list-row`), { preventScroll: true });
  };

  // The ids on show, in order: active lists, then the quiet ones that are expanded, each with its
  // open tasks before the unfolded finished ones. With 4 and 9 open and 2 finished but folded, a
  // list gives 4, 9.
  const drawn = [...groups.active, ...groups.quiet.filter((list) => groups.expanded.has(list))].flatMap((list) => {
    const { open, finished } = rowsOf(list);
    return [...open, ...(unfolded.has(list) ? finished : [])].map(({ id }) => id);
  });
  const picks = usePicks(drawn);
  // A picked id that the board no longer has drops out here.
  const picked = [...picks.picked].flatMap((id) => byId.get(id) ?? []);
  // Stays the same object between renders as long as its functions do.
  const actions = useMemo(() => ({ onToggle, onOpen, onPick: picks.pick }), [onToggle, onOpen, picks.pick]);

  const bulk = (op: BulkOp) => {
    // Clearing first loses nothing: picked was worked out in this render and still holds the tasks
    // that the ids below are taken from.
    picks.clear();
    if (op.op === "remove" && picked.some(({ id }) => id === openId)) setOpenId(undefined);
    const ids = picked.map(({ id }) => id);
    void change((todos) => todos.bulk(folder, ids, op));
  };

  // A failed change goes before a failed load, as there is room for one message.
  const message = error || loadError;
  return (
    <ChangeProvider value={change}>
      <Room
        title="Todos"
        className="todos"
        lead={
          <>
            What needs doing in this project, added by you and by agents.
            {needs > 0 && (
              <b>
                {" "}
                {needs} {needs === 1 ? "needs" : "need"} you.
              </b>
            )}
          </>
        }
        closeLabel="Close todos"
        onClose={onClose}
        bar={
          <FilterBar
            board={board}
            tab={tab}
            onTab={setTab}
            filter={filter}
            onFilter={(more) => setFilter((now) => ({ ...now, ...more }))}
            onTidy={() => setTidying(true)}
          />
        }
        foot={
          tab === "lists" &&
          picked.length > 0 && <BulkBar todos={picked} lists={lists} onBulk={bulk} onClear={picks.clear} />
        }
      >
        <div className="grow stack todos-body">
          <Wrong>{message}</Wrong>
          {tab === "pad" ? (
            <TodoPad folder={folder} lists={board.lists} onShowBoard={() => setTab("lists")} onError={setError} />
          ) : (
            <div className="tall holds">
              {known && (
                <Board
                  {...{ board, rowsOf, groups, unfolded, parts, actions }}
                  onFold={(list) =>
                    setUnfolded(
                      (all) => new Set(all.has(list) ? [...all].filter((each) => each !== list) : [...all, list]),
                    )
                  }
                  onPickList={picks.pickList}
                  labels={board.labels}
                  opened={opened}
                  picked={picks.picked}
                />
              )}
              {opened && (
                <TodoDetail key={opened.id} task={opened} board={board} onOpen={setOpenId} onClose={closeDetail} />
              )}
            </div>
          )}
        </div>
        {tidying && <TidyDialog folder={folder} onClose={() => setTidying(false)} />}
      </Room>
    </ChangeProvider>
  );
}

/**
 * Both callbacks use the updater form, so they needn't know the open id and stay the same when it
 * changes. With 12 open, toggling 12 closes it, while toggling 15 switches to 15.
 */
function useOpening(setOpenId: (next: (open?: string) => string | undefined) => void) {
  const onToggle = useCallback((id: string) => setOpenId((open) => (open === id ? undefined : id)), [setOpenId]);
  const onOpen = useCallback((id: string) => setOpenId(() => id), [setOpenId]);
  return { onToggle, onOpen };
}
