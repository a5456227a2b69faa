import { type KeyboardEvent, type ReactNode, useRef } from "react";
import { moveInGrid } from "./arrowKeys";
import { Field } from "./Controls";
import { Popup } from "./Popup";
import "./quick.css";

interface QuickPanelProps {
  /** The menu's accessible name. */
  label: string;
  title: string;
  count: number;
  /** Further controls of the head. */
  actions?: ReactNode;
  /** A box to search in is there only with `onSearch`. */
  search?: string;
  onSearch?(text: string): void;
  onSearchEnter?(): void;
  footer?: ReactNode;
  /** Menu items; one with the data attribute `n` is picked by that digit. */
  children: ReactNode;
}

/** A grid of tiles under a button, driven by arrow keys, Enter and digits. */
export function QuickPanel(props: QuickPanelProps) {
  const { label, title, count, actions, search, onSearch, onSearchEnter, footer, children } = props;
  const grid = useRef<HTMLDivElement>(null);

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.target instanceof HTMLInputElement) return;
    if (moveInGrid(event, grid.current!, "[role=menuitem]:enabled")) return;
    const plain = !event.metaKey && !event.ctrlKey && !event.altKey;
    const numbered = plain && /^[1-9]$/.test(event.key);
    const tile = numbered && grid.current!.querySelector<HTMLElement>(`[data-n="${event.key}"]:enabled`);
    if (!tile) return;
    tile.click();
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <Popup label={label} role="menu" className="quick">
      <div className="stack quick-in" onKeyDown={onKeyDown}>
        <div className="across quick-head">
          <strong>{title}</strong>
          <span className="count plain">{count}</span>
          <span className="grow" />
          {actions}
          {onSearch && (
            <Field
              placeholder="Find…"
              aria-label={`Find in ${title.toLowerCase()}`}
              value={search}
              onChange={onSearch}
              onKeyDown={(event) => event.key === "Enter" && onSearchEnter?.()}
            />
          )}
        </div>
        <div className="quick-grid" ref={grid}>
          {children}
        </div>
        {footer && <div className="across quick-foot">{footer}</div>}
      </div>
    </Popup>
  );
}
