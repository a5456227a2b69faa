/*
 * Draws the folder as a tree of which only the rows near the visible part exist in the DOM. Paths,
 * open folders and the filter become one flat list of rows, and the scroll position picks the
 * slice to draw. This rests on rows of one fixed height, for the slice as well as for scrolling to
 * the active file. A newly active file first opens its folders, and its row is scrolled to once
 * the list contains it.
 */
import { type KeyboardEvent, useDeferredValue, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { showUnseen } from "../../../shared/unseen";
import { moveFocus } from "../../ui/arrowKeys";
import { Caret } from "../../ui/Icons";
import { folderOf } from "../../ui/paths";
import { listen, onResize, together } from "../../ui/together";
import { FileIcon } from "../tree/FileIcon";
import { visibleRows } from "../tree/rows";

/** The height that the styles give a row. */
const ROW = 24;
/** Rows drawn beyond either edge, so that the keyboard always finds a next one. */
const SPARE = 12;

/** The rows in sight of a long list. */
function useWindow(count: number) {
  const box = useRef<HTMLDivElement>(null);
  const [sight, setSight] = useState({ top: 0, height: 800 });
  useLayoutEffect(() => {
    const element = box.current!;
    const look = () => setSight({ top: element.scrollTop, height: element.clientHeight });
    return together(listen(element, "scroll", look, { passive: true }), onResize(look, element));
  }, []);
  // The row is capped at count because a filter can shorten the list while the old scroll position
  // still stands: at 2400 px that is row 100, but with 30 rows first becomes 30 - 12 = 18. last
  // may run past the end, since slice cuts it off.
  const first = Math.max(0, Math.min(count, Math.floor(sight.top / ROW)) - SPARE);
  return { box, first, last: Math.ceil((sight.top + sight.height) / ROW) + SPARE };
}

/**
 * Outermost first: a/b/c.ts gives a, then a/b.
 */
const foldersAbove = (path: string): string[] => {
  const folder = folderOf(path);
  return folder ? [...foldersAbove(folder), folder] : [];
};

interface FileTreeProps {
  /** Absent until they were read. */
  paths?: readonly string[];
  filter: string;
  active?: string;
  onOpen(path: string): void;
}

/** Every file of the agent's folder. */
export function FileTree({ paths = [], filter: typed, active, onOpen }: FileTreeProps) {
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set());
  // Typing stays quick, as the long list may catch up with the filter a moment later.
  const filter = useDeferredValue(typed);
  const rows = useMemo(() => visibleRows(paths, open, filter), [paths, open, filter]);
  const { box, first, last } = useWindow(rows.length);
  const searching = filter.trim() !== "";

  useEffect(() => {
    // Adds to the open folders, so those the person unfolded stay as they are.
    if (active) setOpen((before) => new Set([...before, ...foldersAbove(active)]));
  }, [active]);

  // The active file's row comes into sight once its folders are open.
  const wanted = useRef<string>(undefined);
  // Has to stand before the next effect, which reads the ref in the same pass.
  useEffect(() => {
    wanted.current = active;
  }, [active]);
  useEffect(() => {
    const at = wanted.current ? rows.findIndex((row) => !row.dir && row.path === wanted.current) : -1;
    if (at < 0) return;
    // Cleared once found, so that folding a folder later doesn't scroll back to the active file.
    // Until then each new list of rows is another try.
    wanted.current = undefined;
    const element = box.current!;
    const { scrollTop, clientHeight } = element;
    // Moves just far enough: row 50 ends at 51 * 24 = 1224 px, so a box of 800 px at the top
    // scrolls to 424.
    if (at * ROW < scrollTop) element.scrollTop = at * ROW;
    else if ((at + 1) * ROW > scrollTop + clientHeight) element.scrollTop = (at + 1) * ROW - clientHeight;
  }, [rows, box]);

  const toggle = (path: string) =>
    setOpen((before) => {
      const next = new Set(before);
      // delete returns false for a folder that wasn't open, which is when it gets added.
      if (!next.delete(path)) next.add(path);
      return next;
    });
  const onKeyDown = (event: KeyboardEvent) => {
    const row = (event.target as Element).closest<HTMLElement>(".pick");
    // The aria-expanded value a row must have for the key to change it: left folds an open row,
    // right unfolds a closed one. Files have no such value, so these keys do nothing on them.
    const side = { ArrowLeft: "true", ArrowRight: "false" }[event.key];
    if (!side) return moveFocus(event, ".pick");
    event.preventDefault();
    if (row?.ariaExpanded === side) row.click();
  };

  // The inner box is given the height of the full list to keep the scrollbar true, and its padding
  // stands in for the rows left out above.
  return (
    <div ref={box} className="file-tree fade-below" role="tree" aria-label="Files" onKeyDown={onKeyDown}>
      <div style={{ height: rows.length * ROW, paddingTop: first * ROW }}>
        {rows.slice(first, last).map(({ path, name, depth, dir }, i) => {
          // A search shows its folders unfolded without touching the set of open ones, which
          // counts again once the filter is empty.
          const unfolded = dir && (searching || open.has(path));
          return (
            <button
              key={dir ? `${path}/` : path}
              type="button"
              className="grow across gap-s ring-in pick"
              role="treeitem"
              aria-level={depth + 1}
              aria-expanded={dir ? unfolded : undefined}
              aria-current={(!dir && path === active) || undefined}
              tabIndex={path === active || first + i === 0 ? 0 : -1}
              data-reveal={path}
              title={path}
              style={{ paddingLeft: 6 + 14 * depth }}
              onClick={() => (dir ? toggle(path) : onOpen(path))}
            >
              {dir ? <Caret open={unfolded} /> : <span className="caret" />}
              <FileIcon path={path} folder={dir} open={unfolded} />
              <span className="cut name">{showUnseen(name)}</span>
            </button>
          );
        })}
      </div>
      {paths.length > 0 && rows.length === 0 && <p className="nothing">No files match.</p>}
    </div>
  );
}
