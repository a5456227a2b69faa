/*
 * Draws the bar of tiles for a switch under way, with its keys explained below. It holds no state
 * of its own: the tiles, the current one and the title come in as props, and a picked tile is only
 * reported through onPick. When the current tile changes, it is scrolled into view and its line is
 * put into the status element, where a screen reader can announce it.
 */
import { type ReactNode, useEffect, useRef } from "react";
import { isMac, showKey } from "../ui/shortcuts";
import type { Flight } from "./useSwitcher";
import "./overlays.css";

export { type Flight, useSwitcher } from "./useSwitcher";

export interface SwitchTile {
  id: string;
  /**
   * A heading is drawn where this differs from the tile before, so the order of the tiles decides
   * where headings fall. Tiles without a group get none.
   */
  group?: string;
  /** What is read out for it. */
  line: string;
  cls?: string;
  body: ReactNode;
}

interface SwitcherProps {
  title: string;
  kind: Flight["kind"];
  tiles: SwitchTile[];
  at: string | null;
  /**
   * Called when the mouse button goes down, without waiting for the click to complete.
   */
  onPick(id: string): void;
}

/**
 * Names of keys, turned by showKey into what the person's system calls them. The order in each row
 * must be next, back, held, because it is taken apart by position.
 */
const HINTS: Record<Flight["kind"], [next: string, back: string, held: string]> = {
  agents: ["Tab", "Shift+Tab", "Ctrl"],
  projects: ["]", "[", "Shift+Mod"],
};

/** The bar over the window that shows where letting the keys go leads. */
export function Switcher({ title, kind, tiles, at, onPick }: SwitcherProps) {
  const row = useRef<HTMLDivElement>(null);
  const mac = isMac();
  const [next, back, held] = HINTS[kind].map((combo) => showKey(combo, mac));

  // biome-ignore lint/correctness/useExhaustiveDependencies: the current tile stays in sight
  useEffect(() => {
    // With "nearest" a tile that is already in sight does not move. When at is null no tile
    // carries aria-current, and nothing is scrolled.
    row.current?.querySelector("[aria-current]")?.scrollIntoView({ block: "nearest" });
  }, [at]);

  return (
    <div className="switch-over">
      <section className="stack switcher" aria-label={title}>
        <header>
          <strong>{title}</strong>
          <span className="note">recent first</span>
        </header>
        <div className="wraps switch-tiles" ref={row}>
          {tiles.flatMap((tile, i) => [
            tile.group && tile.group !== tiles[i - 1]?.group && (
              <h3 key={`group ${tile.group}`} className="menu-head">
                {tile.group}
              </h3>
            ),
            <button
              key={tile.id}
              type="button"
              tabIndex={-1}
              className={`across switch-tile ${tile.cls ?? ""}`}
              aria-current={tile.id === at || undefined}
              onMouseDown={() => onPick(tile.id)}
            >
              {tile.body}
            </button>,
          ])}
        </div>
        <footer>
          <span className="cut" role="status">
            {tiles.find((tile) => tile.id === at)?.line}
          </span>
          <span className="note">
            <kbd>{next}</kbd> next <kbd>{back}</kbd> back · release <kbd>{held}</kbd> to switch · <kbd>Esc</kbd> stay
          </span>
        </footer>
      </section>
    </div>
  );
}
