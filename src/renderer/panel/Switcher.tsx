import type { ReactNode } from "react";
import type { ListedAgent } from "../../shared/agents";
import type { WorkspaceItem } from "../../shared/projects";

export interface Flight {
  kind: "agents" | "projects";
  /** In the order of the tiles. */
  ids: string[];
  start: string | null;
  /** What letting the keys go would pick. */
  at: string;
  /** The bar shows only after the keys were held for a moment. */
  shown: boolean;
}

export interface SwitchTile {
  id: string;
  group?: string;
  /** What is read out for it. */
  line: string;
  cls?: string;
  body: ReactNode;
}

interface Live {
  agents: ListedAgent[];
  workspaces: WorkspaceItem[];
  selected: string | null;
  folder: string | null;
}

interface Go {
  agent(id: string): void;
  space(path: string): void;
}

/** Steps through agents or projects while the keys of the shortcut are held. */
export function useSwitcher(_live: () => Live, _go: Go): { flight: Flight | null; pick(id: string): void } {
  return { flight: null, pick: () => {} };
}

interface SwitcherProps {
  title: string;
  kind: Flight["kind"];
  tiles: SwitchTile[];
  at: string;
  onPick(id: string): void;
}

export function Switcher({ title, tiles }: SwitcherProps) {
  return (
    <section className="switcher" aria-label={title}>
      {tiles.map((tile) => tile.body)}
    </section>
  );
}
