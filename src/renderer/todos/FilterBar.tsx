/*
 * Draws the bar over the board: a button for each maker, the scratch pad's button and, on the
 * lists tab alone, the label filter, sorting, tidying and search. Tab and filter are kept by the
 * parent; the bar gets both as props and reports changes through onTab and onFilter. NameAndSort
 * acts on the board itself through useChange and stays away while there is nothing to sort.
 */
import { useMemo, useState } from "react";
import type { TodoBoard } from "../../shared/todos/board";
import { counted } from "../../shared/words";
import { SearchField, SmallButton } from "../ui/Controls";
import { useChange } from "./change";
import { LabelFilter } from "./labels/LabelFilter";
import { type BoardFilter, makers } from "./todoView";

export type TodosTab = "lists" | "pad";

interface FilterBarProps {
  board: TodoBoard;
  tab: TodosTab;
  onTab(tab: TodosTab): void;
  filter: BoardFilter;
  /**
   * Takes just the fields that change. The parent lays them over its filter, so a label given as
   * undefined clears the old one.
   */
  onFilter(change: Partial<BoardFilter>): void;
  onTidy(): void;
}

/** Whose tasks show, and what can be done with the whole board. */
export function FilterBar({ board, tab, onTab, filter, onFilter, onTidy }: FilterBarProps) {
  const names = useMemo(() => makers(board), [board]);
  const lists = tab === "lists";

  const maker = (who: BoardFilter["who"], name: string) => {
    // Agents are compared by name, since each render builds new { agent } objects that === would
    // call different.
    const chosen =
      typeof who === "object" && typeof filter.who === "object" ? who.agent === filter.who.agent : who === filter.who;
    // The "by " keeps the key of an agent called "you" apart from the person's own button.
    return (
      <button
        key={typeof who === "object" ? `by ${name}` : who}
        type="button"
        className="filter"
        aria-label={who === "all" ? undefined : `Made by ${name}`}
        aria-pressed={lists && chosen}
        onClick={() => {
          onFilter({ who });
          // A maker chosen from the scratch pad leads back to the lists, the one tab where the
          // choice shows.
          onTab("lists");
        }}
      >
        {who !== "all" && <span className="spare">Made by</span>}
        {name}
      </button>
    );
  };

  return (
    <div className="grow across todo-filters" role="group" aria-label="Filter todos">
      <span
        className="makers"
        onWheel={({ currentTarget, deltaY }) => {
          currentTarget.scrollLeft += deltaY;
        }}
      >
        {maker("all", "Everyone")}
        {maker("you", "you")}
        {names.map((agent) => maker({ agent }, agent))}
      </span>
      <i className="between" />
      <button type="button" className="filter" aria-pressed={tab === "pad"} onClick={() => onTab("pad")}>
        Scratch pad
      </button>
      {lists && (
        <>
          <LabelFilter board={board} active={filter.label} onPick={(label) => onFilter({ label })} />
          <span className="across end">
            <NameAndSort board={board} />
            <SmallButton
              data-hint="Read the titles and show what could be removed, nested, labelled or moved; nothing changes until you press Apply"
              onClick={onTidy}
            >
              Tidy the board…
            </SmallButton>
            <SearchField label="Search todos" value={filter.query} onChange={(query) => onFilter({ query })} />
          </span>
        </>
      )}
    </div>
  );
}

/** For tasks that were made of requests and still have the person's words as their title. */
function NameAndSort({ board }: { board: TodoBoard }) {
  const change = useChange();
  const [sorting, setSorting] = useState(false);
  // Counts over the whole board, whatever the filter hides.
  const unsorted = board.todos.filter(({ auto, named }) => auto && !named).length;
  // While sorting runs the button stays, even when the count has already dropped to 0.
  if (unsorted === 0 && !sorting) return null;
  const sort = async () => {
    setSorting(true);
    await change((todos, folder) => todos.tidyInbox(folder));
    setSorting(false);
  };
  return (
    <SmallButton
      disabled={sorting}
      data-hint="A small model names each request-made task for what was done and puts it in a list by area; requests left open by agents that are not working are closed"
      onClick={() => void sort()}
    >
      {sorting ? "Sorting…" : `Name and sort ${counted(unsorted, "task")}`}
    </SmallButton>
  );
}
