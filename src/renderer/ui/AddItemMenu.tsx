/*
 * Draws a button that opens a searchable list of items in groups and hands the id of the picked
 * one to `onAdd`. The outer component owns the search and the unfolded groups, so both can outlast
 * the popup, while the inner one is mounted anew with each opening and keeps only the position of
 * the selected row. From the search follow the groups, from the open groups the rows that can be
 * picked, and the keyboard and the pointer both move through those rows. The focus stays in the
 * search box meanwhile, which names the selected row to assistive technology.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from "react";
import { groupItems, type ItemGroup, type OfferedItem, originOf } from "./addItemGroups";
import { Button } from "./Controls";
import { OutlineIcon } from "./Icons";
import { withKeyboard } from "./keyboard";
import { Popup } from "./Popup";
import "./add-item.css";

/**
 * The wording when the caller gives none. `words` may replace single entries of it.
 */
const PLAYBOOK = {
  label: "Add an item…",
  title: "Add an item",
  placeholder: "Search skills, instructions, prompts…",
  search: "Search items",
  /** Said of an item that is in the list already, and its tag. */
  here: "already in the playbook",
  tag: "in playbook",
};

interface AddItemMenuProps {
  items: readonly OfferedItem[];
  /** What the list has already. */
  added: ReadonlySet<string>;
  onAdd(id: string): void;
  words?: Partial<typeof PLAYBOOK>;
}

/**
 * In pixels. `show` has to choose a side before the popup is drawn, so it reckons with this number
 * and can't measure.
 */
const WIDTH = 440;
/** So many groups are open before the person opens or closes one. */
const OPEN_AT_FIRST = 2;

/** Picks one item of the library, by search or from its groups. */
export function AddItemMenu({ items, added, onAdd, words }: AddItemMenuProps) {
  // Later spreads win, so an entry missing from `words` keeps its default, but one passed as
  // undefined would replace it.
  const { label, title, placeholder, search, here, tag } = { ...PLAYBOOK, ...words };
  const [open, setOpen] = useState(false);
  const [toLeft, setToLeft] = useState(false);
  const [query, setQuery] = useState("");
  // Undefined means that nobody has folded anything yet, which differs from an empty set, where
  // all groups were closed by hand.
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>();
  const wrap = useRef<HTMLSpanElement>(null);

  // Esc, a pick and a second click on the button clear the search. When the popup closes in
  // another way, the search is still there at the next opening.
  const close = (keepsSearch = false) => {
    setOpen(false);
    if (!keepsSearch) setQuery("");
  };
  const show = () => {
    const menu = wrap.current!.getBoundingClientRect();
    // Inside a dialog the popup has to end at the dialog's right side, elsewhere at the window's.
    const edge = wrap.current!.closest("dialog")?.getBoundingClientRect().right ?? innerWidth;
    // Goes to the left only if the right side is too narrow and the left has room. With an edge at
    // 1000 and a button from 700 to 800, 700 + 440 is past 992 and 800 - 440 = 360 is more than 8,
    // so it does. Where neither side has room it stays on the right.
    setToLeft(menu.left + WIDTH > edge - 8 && menu.right - WIDTH > 8);
    setOpen(true);
  };

  return (
    <span className="pop-anchor" ref={wrap}>
      <Button aria-haspopup="dialog" aria-expanded={open} onClick={() => (open ? close() : show())}>
        {label} <OutlineIcon name="chevron" size={13} />
      </Button>
      {open && (
        <Popup label={title} className={`add-item ${toLeft ? "end" : ""}`} onClose={(by) => close(by !== "esc")}>
          <Chooser
            {...{ items, added, query, unfolded, placeholder, search, here, tag }}
            onSearch={setQuery}
            onUnfold={setUnfolded}
            onPick={(id) => {
              onAdd(id);
              close();
            }}
          />
        </Popup>
      )}
    </span>
  );
}

interface ChooserProps extends Pick<AddItemMenuProps, "items" | "added"> {
  query: string;
  /** The sources whose groups are open, once the person opened or closed one. */
  unfolded?: ReadonlySet<string>;
  placeholder: string;
  search: string;
  here: string;
  tag: string;
  onSearch(text: string): void;
  onUnfold(sources: ReadonlySet<string>): void;
  onPick(id: string): void;
}

function Chooser(props: ChooserProps) {
  const { items, added, query, unfolded, placeholder, search, here, tag, onSearch, onUnfold, onPick } = props;
  // An index into `rows`, not into `items`: it counts only what can be picked just now.
  const [at, setAt] = useState(0);
  const list = useRef<HTMLDivElement>(null);
  const prefix = useId();
  const idOf = (id: string) => `${prefix}-${id}`;

  const groups = groupItems(items, query);
  // Taken from the groups that the search left, so until something is folded other groups may be
  // open after other words.
  const firstOnes = groups.slice(0, OPEN_AT_FIRST).map(({ source }) => source);
  const openOnes = unfolded ?? new Set(firstOnes);
  // While something is searched for, each group with a match is open, whatever was folded before.
  // Spaces alone don't count as a search.
  const isOpen = ({ source }: ItemGroup) => query.trim() !== "" || openOnes.has(source);
  // Items that were added are drawn but left out here, so the arrows step over them. With a, b and
  // c in an open group and b added, the rows are a and c, and one step down from a reaches c.
  const rows = groups.filter(isOpen).flatMap((group) => group.items.filter(({ id }) => !added.has(id)));
  // Undefined when nothing can be picked. Enter, the scrolling and the footer each allow for that.
  const current = rows[at];
  // Only the first word is marked in the texts: "Git review" marks "git". An empty search gives an
  // empty string here.
  const word = query.trim().toLowerCase().split(/\s/)[0]!;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another row is to be seen
  useEffect(() => {
    // Going by the id, this scrolls when another item is selected, and not when a redraw leaves
    // the same one selected.
    list.current!.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest" });
  }, [current?.id]);

  const fold = (group: ItemGroup) => {
    // Starts from the groups that are open now, the defaults included. With A and B open at first,
    // unfolding C stores all three, so the first click doesn't close the others.
    const others = [...openOnes].filter((one) => one !== group.source);
    onUnfold(new Set(isOpen(group) ? others : [...others, group.source]));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Undefined for other keys. The new position is held within the rows: from the last of three,
    // index 2, a step down stays at 2. With no rows the upper limit is -1, and the outer `max`
    // makes it 0.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // On a heading, Enter folds.
    if (step) setAt(Math.max(0, Math.min(rows.length - 1, at + step)));
    else if (event.key === "Enter" && event.target instanceof HTMLInputElement) current && onPick(current.id);
    else return;
    // Reached only by keys that were handled here. The arrows would otherwise move the caret in
    // the box, and Enter could send a form around it. Other keys have returned above and keep
    // their usual effect.
    event.preventDefault();
  };

  return (
    <div className="chooser" onKeyDown={onKeyDown}>
      <div className="across ruled search-row">
        <OutlineIcon name="search" size={14} />
        <input
          className="grow"
          ref={withKeyboard}
          role="combobox"
          aria-label={search}
          aria-expanded
          aria-controls={prefix}
          aria-activedescendant={current && idOf(current.id)}
          placeholder={placeholder}
          value={query}
          onChange={(event) => {
            onSearch(event.target.value);
            // The rows are others after each change of the text, so the selection goes back to the
            // first one.
            setAt(0);
          }}
        />
        <span className="faint num" role="status">
          {groups.reduce((sum, group) => sum + group.items.length, 0)} of {items.length}
        </span>
      </div>
      <div id={prefix} className="scrolls groups" ref={list}>
        {groups.length === 0 && (
          <p className="no-match">
            No item matches “{query}”.
            <br />
            Try a publisher name or a word from what it does.
          </p>
        )}
        {groups.map((group) => (
          <div key={group.source}>
            <button
              type="button"
              className="lifts group-head"
              aria-expanded={isOpen(group)}
              onClick={() => fold(group)}
            >
              <OutlineIcon name="chevron" size={12} />
              <strong>
                <Marked text={group.label} word={word} />
              </strong>
              <span className={`tag ${group.tone}`}>{group.chip}</span>
              <span className="faint num">{group.items.length}</span>
            </button>
            {isOpen(group) && (
              <div role="listbox" aria-label={group.label}>
                {group.items.map((item) => {
                  const { id, name, description, kind } = item;
                  // An added item isn't in `rows`, where `indexOf` would give -1, so neither
                  // pointer nor click may act on it. It is marked as disabled for assistive
                  // technology only and stays a live button, hence the checks in both handlers.
                  const isAdded = added.has(id);
                  return (
                    <button
                      key={id}
                      id={idOf(id)}
                      type="button"
                      role="option"
                      tabIndex={-1}
                      className="stack offer"
                      aria-label={isAdded ? `${name}, ${here}` : name}
                      aria-disabled={isAdded}
                      aria-selected={item === current}
                      onPointerMove={() => !isAdded && setAt(rows.indexOf(item))}
                      onClick={() => !isAdded && onPick(id)}
                    >
                      <span className="across name">
                        <strong className="medium cut">
                          <Marked text={name} word={word} />
                        </strong>
                        {isAdded && <span className="tag">{tag}</span>}
                        <span className="tag">{kind}</span>
                      </span>
                      <small className="cut">
                        <Marked text={description} word={word} />
                      </small>
                    </button>
                  );
                })}
              </div>
            )}
          </div>
        ))}
      </div>
      <footer className="note">
        <span>↑↓ move</span> <span>Enter add</span> <span>Esc close</span>
        {current && (
          <span className="at-end shrinks cut" title={current.description}>
            {originOf(current.source).label}: {current.description}
          </span>
        )}
      </footer>
    </div>
  );
}

/** The text with the first place of a word marked. */
function Marked({ text, word }: { text: string; word: string }): ReactNode {
  // The search ignores case, but the pieces are cut from the text as written: "git" in "My Git
  // tool" is found at 3 and ends at 6, which marks "Git". An empty word would be found at 0 and
  // leave an empty mark, so it counts as not found.
  const at = word ? text.toLowerCase().indexOf(word) : -1;
  if (at < 0) return text;
  const end = at + word.length;
  return (
    <>
      {text.slice(0, at)}
      <mark>{text.slice(at, end)}</mark>
      {text.slice(end)}
    </>
  );
}
