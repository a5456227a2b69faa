// What each project's grid looks like, as the page's storage keeps it. Whatever can't be read is as if it weren't there.
import { isRecord, parseJson } from "../../shared/clean";
import { isShell } from "../text/terminal/shells";
import { even, keepOnly, leaf, type TileNode, type Tree, tilesOf } from "./tiling";

export interface GridLayout {
  /** Null for a grid with nothing in it. */
  root: Tree;
}

/** The agents that show their terminal in place of their chat. */
export type Views = Record<string, "terminal">;

export interface GridSlot {
  /** The grid stands in place of the office. */
  grid: boolean;
  /** Without one every agent shows at a glance. */
  layout: GridLayout | null;
  views?: Views;
}

function isNode(value: unknown): value is TileNode {
  if (!isRecord(value)) return false;
  if (value.kind === "leaf") return typeof value.tile === "string" && value.tile !== "";
  const { kind, dir, at, a, b } = value;
  const cuts = typeof at === "number" && at > 0 && at < 1;
  return kind === "split" && (dir === "row" || dir === "col") && cuts && isNode(a) && isNode(b);
}

export function readLayout(value: unknown): GridLayout | null {
  if (!isRecord(value)) return null;
  const { root } = value;
  if (root === null) return { root };
  if (isNode(root)) {
    const tiles = tilesOf(root);
    const distinct = [...new Set(tiles)];
    return { root: distinct.length === tiles.length ? root : even(distinct) };
  }
  // Older windows kept a mere list.
  const list = [value.panes, value.cells].find(Array.isArray);
  if (!list) return null;
  return { root: even([...new Set(list.filter((tile) => typeof tile === "string" && tile !== ""))]) };
}

const orNone = (views: Views): Views | undefined => (Object.keys(views).length ? views : undefined);

function readViews(value: unknown): Views | undefined {
  if (!isRecord(value)) return undefined;
  return orNone(Object.fromEntries(Object.entries(value).filter(([, view]) => view === "terminal")) as Views);
}

export function readSlot(value: unknown): GridSlot {
  if (!isRecord(value)) return { grid: false, layout: null };
  return { grid: value.grid === true, layout: readLayout(value.layout), views: readViews(value.views) };
}

/** The one grid of older windows, which every project without a slot of its own begins with. Its shells are long gone. */
export function readOld(grid: string | null, layout: string | null): GridSlot {
  const old = readLayout(parseJson(layout ?? ""));
  return { grid: grid === "1", layout: old && { root: keepOnly(old.root, (tile) => !isShell(tile)) } };
}

export function setView(views: Views = {}, agent: string, terminal: boolean): Views | undefined {
  const { [agent]: _, ...others } = views;
  return orNone(terminal ? { ...others, [agent]: "terminal" } : others);
}

/** Who is taken out and comes back later shows the chat again. */
export function pruneViews(views: Views = {}, root: Tree): Views | undefined {
  const tiles = tilesOf(root);
  return orNone(Object.fromEntries(Object.entries(views).filter(([agent]) => tiles.includes(agent))));
}

export const shellsIn = (layout: GridLayout | null) => tilesOf(layout?.root ?? null).filter(isShell);

/** What shows when the person comes back from the overview: its shells were closed. */
export function conversationsRoot(before: Tree | undefined, open: string | undefined): Tree {
  const agents = keepOnly(before ?? null, (tile) => !isShell(tile));
  return agents ?? (open === undefined ? null : leaf(open));
}
