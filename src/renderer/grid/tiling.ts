// How tiles share a rectangle: a tree of splits, each of which cuts its place in two. A tree is never changed in place.
import { isShell } from "../text/terminal/shells";

type Direction = "row" | "col";

interface Leaf {
  kind: "leaf";
  /** An agent's id or a shell's. */
  tile: string;
}

interface Split {
  kind: "split";
  /** "row": `a` left of `b`; "col": `a` above `b`. */
  dir: Direction;
  /** What `a` gets of the split's extent. */
  at: number;
  a: TileNode;
  b: TileNode;
}

export type TileNode = Leaf | Split;
export type Tree = TileNode | null;
export type Zone = "left" | "right" | "top" | "bottom" | "center";

/** In shares of the whole. */
export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

const MIN_SHARE = 0.12;
const WHOLE: Rect = { x: 0, y: 0, w: 1, h: 1 };
/** What a shell leaves to the tiles above it. */
const ABOVE_SHELL = 0.68;
/** A tile is split side by side until it is this much narrower than high. */
const SLIM = 0.7;

export const leaf = (tile: string): Leaf => ({ kind: "leaf", tile });
export const split = (dir: Direction, a: TileNode, b: TileNode, at = 0.5): Split => ({ kind: "split", dir, at, a, b });

export function tilesOf(node: Tree): string[] {
  if (!node) return [];
  return node.kind === "leaf" ? [node.tile] : [...tilesOf(node.a), ...tilesOf(node.b)];
}

function cut({ dir, at }: Split, { x, y, w, h }: Rect): [a: Rect, b: Rect] {
  return dir === "row"
    ? [
        { x, y, w: w * at, h },
        { x: x + w * at, y, w: w * (1 - at), h },
      ]
    : [
        { x, y, w, h: h * at },
        { x, y: y + h * at, w, h: h * (1 - at) },
      ];
}

export function rectsOf(node: Tree, rect = WHOLE): { tile: string; rect: Rect }[] {
  if (!node) return [];
  if (node.kind === "leaf") return [{ tile: node.tile, rect }];
  const [a, b] = cut(node, rect);
  return [...rectsOf(node.a, a), ...rectsOf(node.b, b)];
}

/** A split's place in the tree: 0 turns into `a`, 1 into `b`. */
type Path = readonly (0 | 1)[];

export interface PlacedSplit {
  path: Path;
  dir: Direction;
  at: number;
  /** What it cuts. */
  rect: Rect;
}

export function splitsOf(node: Tree, rect = WHOLE, path: Path = []): PlacedSplit[] {
  if (node?.kind !== "split") return [];
  const [a, b] = cut(node, rect);
  const { dir, at } = node;
  return [{ path, dir, at, rect }, ...splitsOf(node.a, a, [...path, 0]), ...splitsOf(node.b, b, [...path, 1])];
}

/** One after the other, each with the same extent. */
function line(dir: Direction, [first, ...rest]: TileNode[]): TileNode {
  return rest.length ? split(dir, first!, line(dir, rest), 1 / (rest.length + 1)) : first!;
}

/** Rows of two or three tiles, the longer rows first. */
export function even(tiles: readonly string[]): Tree {
  if (!tiles.length) return null;
  const rows = Math.ceil(tiles.length / (tiles.length <= 4 ? 2 : 3));
  const least = Math.floor(tiles.length / rows);
  const longer = tiles.length % rows;
  const lines = Array.from({ length: rows }, (_, row) => {
    const from = row * least + Math.min(row, longer);
    return line("row", tiles.slice(from, from + least + (row < longer ? 1 : 0)).map(leaf));
  });
  return line("col", lines);
}

export function resizeAt(node: TileNode, path: Path, share: number): TileNode {
  if (node.kind === "leaf") return node;
  const [turn, ...rest] = path;
  if (turn === undefined) return { ...node, at: Math.min(1 - MIN_SHARE, Math.max(MIN_SHARE, share)) };
  const side = turn ? "b" : "a";
  return { ...node, [side]: resizeAt(node[side], rest, share) };
}

/** The same node where nothing below it changed. */
function withSides(node: Split, a: TileNode, b: TileNode): Split {
  return a === node.a && b === node.b ? node : { ...node, a, b };
}

/** As it is drawn while a tile shows elsewhere: its neighbour has the whole split, and its own share waits for it. */
export function collapse(node: TileNode, hidden: string | undefined): TileNode {
  if (hidden === undefined || node.kind === "leaf") return node;
  const isHidden = (side: TileNode) => side.kind === "leaf" && side.tile === hidden;
  if (isHidden(node.a)) return { ...node, at: 0 };
  if (isHidden(node.b)) return { ...node, at: 1 };
  return withSides(node, collapse(node.a, hidden), collapse(node.b, hidden));
}

export function keepOnly(node: Tree, keep: (tile: string) => boolean): Tree {
  if (node?.kind !== "split") return node && keep(node.tile) ? node : null;
  const a = keepOnly(node.a, keep);
  const b = keepOnly(node.b, keep);
  return a && b ? withSides(node, a, b) : (a ?? b);
}

export const remove = (node: Tree, tile: string) => keepOnly(node, (one) => one !== tile);

function mapLeaves(node: TileNode, to: (leaf: Leaf) => TileNode): TileNode {
  return node.kind === "leaf" ? to(node) : withSides(node, mapLeaves(node.a, to), mapLeaves(node.b, to));
}

export const mapTiles = (node: TileNode, to: (tile: string) => string) => mapLeaves(node, ({ tile }) => leaf(to(tile)));

const swapTiles = (node: TileNode, x: string, y: string) =>
  mapTiles(node, (tile) => (tile === x ? y : tile === y ? x : tile));

const rectOf = (node: Tree, tile: string) => rectsOf(node).find((one) => one.tile === tile)?.rect;

/** Puts a tile beside another one, or into its middle: there a new one shares its place, and one of the grid changes with it. */
export function place(root: Tree, tile: string, target: string, zone: Zone): TileNode {
  const tiles = tilesOf(root);
  if (!root || !tiles.includes(target)) return add(root, tile);
  if (tile === target) return root;
  if (zone === "center" && tiles.includes(tile)) return swapTiles(root, tile, target);
  // The target is still there.
  const others = remove(root, tile)!;
  const { w, h } = rectOf(others, target)!;
  const dir = zone === "center" ? (h > w ? "col" : "row") : zone === "left" || zone === "right" ? "row" : "col";
  const first = zone === "left" || zone === "top";
  return mapLeaves(others, (one) => {
    if (one.tile !== target) return one;
    return first ? split(dir, leaf(tile), one) : split(dir, one, leaf(tile));
  });
}

/** Finds room for a tile: a shell along the bottom, an agent in the half of the largest tile. */
export function add(root: Tree, tile: string): TileNode {
  const others = remove(root, tile);
  if (!others) return leaf(tile);
  if (isShell(tile)) return split("col", others, leaf(tile), ABOVE_SHELL);
  const area = ({ w, h }: Rect) => w * h;
  const largest = rectsOf(others).reduce((most, one) => (area(one.rect) > area(most.rect) ? one : most));
  const dir = largest.rect.h * SLIM > largest.rect.w ? "col" : "row";
  return mapLeaves(others, (one) => (one.tile === largest.tile ? split(dir, one, leaf(tile)) : one));
}

/** Those that are there already stay where they are. */
export function addAll(root: Tree, tiles: readonly string[]): Tree {
  return tiles.reduce((all, tile) => (tilesOf(all).includes(tile) ? all : add(all, tile)), root);
}

/** The tile that one comes to from another by an arrow key: the next one on that side, beside its middle. */
export function neighbour(root: Tree, tile: string, zone: Exclude<Zone, "center">): string | undefined {
  const from = rectOf(root, tile);
  if (!from) return undefined;
  const across = zone === "left" || zone === "right";
  const middle = across ? from.y + from.h / 2 : from.x + from.w / 2;
  const near = (a: number, b: number) => Math.abs(a - b) < 1e-6;
  return rectsOf(root).find(({ rect }) => {
    const [start, extent] = across ? [rect.y, rect.h] : [rect.x, rect.w];
    const touches = {
      left: near(rect.x + rect.w, from.x),
      right: near(rect.x, from.x + from.w),
      top: near(rect.y + rect.h, from.y),
      bottom: near(rect.y, from.y + from.h),
    }[zone];
    return touches && middle >= start - 1e-6 && middle < start + extent + 1e-6;
  })?.tile;
}
