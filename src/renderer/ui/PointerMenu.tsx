/*
 * Shows a list of entries in a manual popover at a given point and reports the index picked, or
 * null when it is left. Real focus never moves into it: window listeners take the keys, and
 * `current` marks the highlighted entry, shared by keyboard and pointer. Taking the menu away is
 * up to the owner, once `onAnswer` has been called.
 */
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import type { MenuEntry, Point } from "../../shared/asks";
import { MenuItem } from "./Controls";

interface PointerMenuProps {
  entries: MenuEntry[];
  at: Point;
  /** The index of the chosen entry, or null. */
  onAnswer(index: number | null): void;
}

/** A menu at the pointer. The focus and the selection stay where they are: its entries may be about them. */
export function PointerMenu({ entries, at, onAnswer }: PointerMenuProps) {
  const panel = useRef<HTMLDivElement>(null);
  const [current, setCurrent] = useState(-1);
  // The window listeners are renewed only with `entries`; through this ref they still see the
  // latest highlight and callback.
  const latest = useRef({ current, onAnswer });
  latest.current = { current, onAnswer };

  useLayoutEffect(() => {
    const menu = panel.current!;
    menu.showPopover();
    // It can be measured only once it is shown. With a width of 200 in a window of 800, x = 790
    // becomes 596.
    const { width, height } = menu.getBoundingClientRect();
    menu.style.left = `${Math.max(4, Math.min(at.x, innerWidth - width - 4))}px`;
    menu.style.top = `${at.y + height + 4 > innerHeight ? Math.max(4, at.y - height) : at.y}px`;
  }, [at]);

  useEffect(() => {
    const listeners = new AbortController();
    const options = { capture: true, signal: listeners.signal };
    const leave = () => latest.current.onAnswer(null);
    const step = (by: number) =>
      setCurrent((from) => {
        // With nothing highlighted, going up starts from 0, so that it wraps to the last entry;
        // from -1 it would skip that one.
        let to = from < 0 && by < 0 ? 0 : from;
        for (const _ of entries) {
          to = (to + by + entries.length) % entries.length;
          // Lines and switched-off entries are passed over.
          if (typeof entries[to] === "string") return to;
        }
        return from;
      });
    const onKey = (event: KeyboardEvent) => {
      event.preventDefault();
      event.stopPropagation();
      const { current, onAnswer } = latest.current;
      if (event.key === "ArrowDown") step(1);
      else if (event.key === "ArrowUp") step(-1);
      else if (event.key === "Escape") leave();
      else if ((event.key === "Enter" || event.key === " ") && current >= 0) onAnswer(current);
    };
    addEventListener("keydown", onKey, options);
    // Without capture, since a blur inside the page would otherwise close the menu too.
    addEventListener("blur", leave, { signal: listeners.signal });
    addEventListener("resize", leave, options);
    addEventListener("pointerdown", (event) => !panel.current?.contains(event.target as Node) && leave(), options);
    return () => listeners.abort();
  }, [entries]);

  return (
    <div
      ref={panel}
      popover="manual"
      className="pop at-pointer"
      role="menu"
      onMouseDown={(event) => event.preventDefault()}
      onPointerLeave={() => setCurrent(-1)}
    >
      {entries.map((entry, i) => {
        // biome-ignore lint/suspicious/noArrayIndexKey: a line has nothing but its place
        if (entry === null) return <hr key={i} className="menu-line" />;
        const label = typeof entry === "string" ? entry : entry.off;
        return (
          <MenuItem
            key={label}
            tabIndex={-1}
            disabled={label !== entry}
            aria-current={i === current}
            onPointerEnter={() => setCurrent(i)}
            onClick={() => onAnswer(i)}
          >
            {label}
          </MenuItem>
        );
      })}
    </div>
  );
}
