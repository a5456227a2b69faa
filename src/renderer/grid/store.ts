// The grid of the project that the window shows, and the shells in it. Other windows keep theirs in the same storage.
import { create } from "zustand";
import { agentsHere, useTeam } from "../state/agents";
import { setGridShown } from "../state/layout";
import { folderNow, useFolder, useProjects } from "../state/projects";
import { isShell } from "../text/terminal/shells";
import * as keyboard from "../ui/keyboard";
import { keepSlot, recall, recallSlots } from "../ui/memory";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import { type GridSlot, pruneViews, readOld, readSlot, setView, shellsIn } from "./slots";
import { keepOnly, mapTiles, remove, type Tree, tilesOf } from "./tiling";

const MEMORY = "qm.gridByFolder";

interface Grids {
  /** By project folder. */
  slots: Readonly<Record<string, GridSlot>>;
  /** For every project without a slot. */
  old: GridSlot;
  /** What a project's grid held before the overview took its place. */
  before: Readonly<Record<string, Tree>>;
  /** The project whose shells are all there. */
  revived: string | null;
}

function remembered(): Grids {
  const kept = Object.entries(recallSlots(MEMORY));
  return {
    slots: Object.fromEntries(kept.map(([folder, slot]) => [folder, readSlot(slot)])),
    old: readOld(recall("qm.grid"), recall("qm.gridLayout")),
    before: {},
    revived: null,
  };
}

export const useGrid = create<Grids>(remembered);

const slotIn = ({ slots, old }: Grids, folder: string | null) => slots[folder ?? ""] ?? old;
export const slotNow = () => slotIn(useGrid.getState(), folderNow());

export function useSlot(): GridSlot {
  const folder = useFolder();
  return useGrid((grids) => slotIn(grids, folder));
}

/** Ends the shells that stand in the grid no more. */
function endLeft(before: GridSlot, now: GridSlot): void {
  const left = shellsIn(now.layout);
  for (const id of shellsIn(before.layout)) if (!left.includes(id)) qm.closeShell(id);
}

/** Changes this project's grid, and ends the shells that this takes out of it. While it is dragged, it isn't kept yet. */
function change(patch: Partial<GridSlot>, settled = true): void {
  const folder = folderNow() ?? "";
  const before = slotNow();
  const slot = { ...before, ...patch };
  useGrid.setState(({ slots }) => ({ slots: { ...slots, [folder]: slot } }));
  if (settled) keepSlot(MEMORY, folder, slot);
  endLeft(before, slot);
}

export function toggleGrid(): void {
  change({ grid: !slotNow().grid });
}

/** The tiles that there is something to show for: an agent may have been removed, here or elsewhere. */
export function present(root: Tree, agents: readonly { id: string }[]): Tree {
  return keepOnly(root, (tile) => isShell(tile) || agents.some(({ id }) => id === tile));
}

/** What the grid of conversations holds now. */
export const rootNow = () => present(slotNow().layout?.root ?? null, agentsHere());

export function setRoot(root: Tree, settled?: boolean): void {
  change({ layout: { root }, views: pruneViews(slotNow().views, root) }, settled);
}

export function showOverview(): void {
  const folder = folderNow() ?? "";
  const root = rootNow();
  useGrid.setState(({ before }) => ({ before: { ...before, [folder]: root } }));
  change({ layout: null, views: undefined });
}

export const rootBefore = () => useGrid.getState().before[folderNow() ?? ""];

export function showTerminalOf(agent: string, terminal: boolean): void {
  change({ views: setView(slotNow().views, agent, terminal) });
  keyboard.open(agent);
}

/** Shells whose programs were started for the view that is about to show them. */
const started = new Set<string>();

/** Only a shell's first view is told. */
export const takeFresh = (id: string): boolean => started.delete(id);

/** Starts a shell in the project and puts it into the grid. */
export function addShell(put: (root: Tree, id: string) => Tree): Promise<void> {
  return run(async () => {
    const folder = folderNow();
    if (!folder) return;
    const typed = keyboard.holdKeys();
    const id = await typed.until(qm.openShell(folder));
    // The project changed meanwhile, or the overview came.
    if (folderNow() !== folder || !slotNow().layout) {
      typed.end();
      return qm.closeShell(id);
    }
    typed.name(id);
    started.add(id);
    setRoot(put(rootNow(), id));
  });
}

let revivals = 0;

/** The app was started again since, or a shell ended while nobody looked: new ones take the places. */
async function revive(folder: string): Promise<void> {
  const turn = ++revivals;
  const fresh = new Map<string, string>();
  const kept = shellsIn(slotNow().layout);
  await run(async () => {
    const live = kept.length ? await qm.listShells() : [];
    for (const id of kept) if (!live.includes(id)) fresh.set(id, await qm.openShell(folder));
  });
  const isHere = turn === revivals && folderNow() === folder;
  const places = isHere ? shellsIn(slotNow().layout) : [];
  // Another window may have filled them sooner.
  for (const [old, id] of fresh) {
    if (places.includes(old)) continue;
    qm.closeShell(id);
    fresh.delete(old);
  }
  if (!isHere || !slotNow().layout) return;
  const { root } = slotNow().layout!;
  if (fresh.size && root) {
    for (const id of fresh.values()) started.add(id);
    change({ layout: { root: mapTiles(root, (tile) => fresh.get(tile) ?? tile) } });
  }
  useGrid.setState({ revived: folder });
}

/** A shell that ends takes its tile along. When the app ends, all of them do, and their places are kept. */
const ENDING_MS = 1500;

function onShellEnd(id: string): void {
  if (!shellsIn(slotNow().layout).includes(id)) return;
  setTimeout(async () => {
    const live = await qm.listShells().catch(() => [id]);
    if (!live.includes(id) && shellsIn(slotNow().layout).includes(id)) setRoot(remove(rootNow(), id));
  }, ENDING_MS);
}

/** Other windows may have changed a project's grid while this one showed another project. */
function catchUp(folder: string | null): void {
  opened = folder;
  const slot = recallSlots(MEMORY)[folder ?? ""];
  if (slot) useGrid.setState(({ slots }) => ({ slots: { ...slots, [folder ?? ""]: readSlot(slot) } }));
}

/**
 * Another window on the same project changed what its grid holds: it is one grid, or the window that changes it next would
 * take the other's change back. Whether it stands in the office's place is each window's own.
 */
function onMemory({ key }: StorageEvent): void {
  const folder = folderNow() ?? "";
  const slot = key === MEMORY && recallSlots(MEMORY)[folder];
  if (!slot) return;
  const now = slotNow();
  const next = { ...readSlot(slot), grid: now.grid };
  if (JSON.stringify(next) === JSON.stringify(now)) return;
  useGrid.setState(({ slots }) => ({ slots: { ...slots, [folder]: next } }));
  // Both may have started one for the same place.
  endLeft(now, next);
}
let opened: string | null = null;

/** Tells the window's frame what stands in the office's place, and sees to the shells once they are to be seen. */
function look(): void {
  const folder = folderNow();
  if (folder !== opened) catchUp(folder);
  const { grid, layout } = slotNow();
  const agents = agentsHere();
  const shown = grid && agents.length > 0;
  setGridShown(shown, shown && layout ? tilesOf(present(layout.root, agents)) : undefined);
  const needed = shown && layout ? folder : null;
  if (needed === looked) return;
  looked = needed;
  useGrid.setState({ revived: null });
  if (needed !== null) void revive(needed);
}
let looked: string | null = null;

export function watchGrid(): () => void {
  useGrid.setState(remembered(), true);
  const stops = [useGrid, useTeam, useProjects].map((store) => store.subscribe(look));
  stops.push(qm.onPtyExit(onShellEnd));
  window.addEventListener("storage", onMemory);
  stops.push(() => window.removeEventListener("storage", onMemory));
  look();
  return () => {
    for (const stop of stops) stop();
    looked = opened = null;
    revivals++;
    setGridShown(false);
  };
}
