/*
 * Fills a window that has no project yet with a grid of floors, one for each project that passes
 * the filter, and a last one that opens another folder. Keys are handled on the section around
 * everything: arrows walk the grid, and the digits 1 to 9 open a floor by its place among those
 * shown. The keyboard is put at the start when the section appears, and again when the element
 * that had it goes. Opening, picking and forgetting are left to the callbacks.
 */
import { type KeyboardEvent, useRef, useState } from "react";
import type { WorkspaceItem, WorkspaceList } from "../../shared/projects";
import { PixelWord } from "../pixel/PixelImage";
import { agentCount, filterWorkspaces, gitTag, parentOf, pathTip } from "../state/projectWords";
import { moveInGrid } from "../ui/arrowKeys";
import { Field } from "../ui/Controls";
import { whole } from "../ui/device";
import { OutlineIcon } from "../ui/Icons";
import { focusOn, whenGone, withKeyboard } from "../ui/keyboard";
import { together } from "../ui/together";
import { FloorThumb } from "./FloorThumb";
import { ForgetButton } from "./ForgetButton";
import "./projects.css";

interface WorkspacePickerProps {
  projects: WorkspaceList;
  onOpen(path: string): void;
  onPick(): void;
  onForget(path: string): void;
}

/**
 * Counts all projects, so the search field doesn't vanish as the filter shortens the list. With 6
 * there is no field, with 7 there is.
 */
const FILTER_FROM = 7;
/**
 * Matches the floors that can be pressed: projects whose folder exists, and the button for a new
 * folder. The arrow keys skip missing folders because their buttons are disabled.
 */
const ENTRY = "[data-floor]:enabled";
/** At the search, else at the first project; there again when one that is forgotten takes its button along. */
function begin(lobby: HTMLElement | null) {
  if (!lobby) return;
  // Looked up anew at each call, since the floors may have changed. The search field comes first
  // in the document and so wins over the floors. The result can't be null: the button for a new
  // folder is there even with no projects.
  const start = () => lobby.querySelector<HTMLElement>(`input, ${ENTRY}`)!;
  // What is returned undoes both parts when the section goes. `begin` has to stay outside the
  // component: a function made anew at each render would be a new ref to React, which would run it
  // again and pull the keyboard back to the start.
  return together(
    withKeyboard(start())!,
    whenGone(lobby, () => focusOn(start())),
  );
}

export interface FloorProps {
  item: WorkspaceItem;
  number: number;
  onOpen(): void;
  onForget(): void;
}

/**
 * The forget button stands beside the floor's button, as buttons can't be nested, and so it still
 * works when a missing folder disables the floor.
 */
function Floor({ item, number, onOpen, onForget }: FloorProps) {
  const { path, name, exists, agents } = item;
  return (
    <div className="holds floor-cell">
      <button
        type="button"
        className="stack floor"
        data-floor=""
        data-reveal={exists ? path : undefined}
        disabled={!exists}
        title={pathTip(item)}
        onClick={onOpen}
      >
        <FloorThumb path={path} agents={agents} />
        <span className="words">
          <strong className="cut">{name}</strong>
          {number <= 9 && <kbd>{number}</kbd>}
          <span className="text-quiet text-s where cut">{exists ? parentOf(path) : "folder is missing"}</span>
          <span className="tags">
            <span className="tag">{gitTag(item)}</span>
            {agents > 0 && <span className="at-work">{agentCount(agents)}</span>}
          </span>
        </span>
      </button>
      <ForgetButton item={item} onForget={onForget} />
    </div>
  );
}

/** The lobby of a window without a project: every project is a floor of the office. */
export function WorkspacePicker({ projects: { items }, onOpen, onPick, onForget }: WorkspacePickerProps) {
  const [filter, setFilter] = useState("");
  const grid = useRef<HTMLDivElement>(null);
  const searchable = items.length >= FILTER_FROM;
  const shown = filterWorkspaces(items, filter);

  const onKeyDown = (event: KeyboardEvent) => {
    const typing = event.target instanceof HTMLInputElement;
    const plain = !event.metaKey && !event.ctrlKey && !event.altKey;
    // While someone types in the search, only ArrowDown may leave it for the grid; the other
    // arrows go on moving the caret. A key that moved the focus is done with here.
    if ((!typing || event.key === "ArrowDown") && moveInGrid(event, grid.current!, ENTRY)) return;
    // Digits count the floors shown, not all projects: with a filter that leaves two, "2" opens
    // the second and "3" finds nothing. In the search field a digit is text, and with Meta, Ctrl
    // or Alt it belongs to another shortcut.
    const picked = !typing && plain && /^[1-9]$/.test(event.key) ? shown[Number(event.key) - 1] : undefined;
    // Covers both no floor at that number and a floor whose folder is missing. The key keeps its
    // default in either case.
    if (!picked?.exists) return;
    onOpen(picked.path);
    event.preventDefault();
  };

  return (
    // A press beside the floors leaves the keyboard here.
    <section
      ref={begin}
      className="lobby"
      aria-label="Choose a project for this window"
      tabIndex={-1}
      onKeyDown={onKeyDown}
    >
      <div className="stack lobby-in">
        <header>
          <h1>
            <PixelWord text="choose a floor" scale={whole(4)} />
          </h1>
          <p>
            Each project is a floor of the office. Pick where this window works; your other windows keep their own
            floor.
          </p>
          {searchable && (
            <Field aria-label="Find a project" placeholder="Find a project…" value={filter} onChange={setFilter} />
          )}
        </header>
        <div ref={grid} className="floors">
          {shown.map((item, i) => (
            <Floor
              key={item.path}
              item={item}
              number={i + 1}
              onOpen={() => onOpen(item.path)}
              onForget={() => onForget(item.path)}
            />
          ))}
          <button type="button" className="stack floor new" data-floor="" onClick={onPick}>
            <span className="plot">
              <OutlineIcon name="plus" size={22} />
            </span>
            <span className="words">
              <strong>Open a folder</strong>
              <span className="text-quiet text-s where">Start a new floor</span>
            </span>
          </button>
        </div>
        {!shown.length && <p className="note">No project matches “{filter}”.</p>}
        <p className="note">
          Arrow keys to move · Enter to open{shown.length > 1 && ` · 1–${Math.min(9, shown.length)} to jump`}
        </p>
      </div>
    </section>
  );
}
