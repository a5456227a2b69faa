// How the window is laid out, and what of it is remembered.

import { useSyncExternalStore } from "react";
import { create } from "zustand";
import * as keyboard from "../ui/keyboard";
import { keep, keepSlot, recall, recallSlots } from "../ui/memory";
import { listen } from "../ui/together";
import { folderNow, useFolder } from "./projects";

/** The two ways to talk with an agent. */
type HomeTab = "chat" | "terminal";

/** A wish to show one message of a chat. */
export interface Jump {
  agentId: string;
  itemId?: string;
  excerpt: string;
  /** Changes with every wish. */
  n: number;
}

/**
 * The side panel's tabs by their names, each with the place in it that one can turn to. The folder of a tab adds it:
 * `declare module "../state/layout" { interface Tabs { traces: { mail?: string } } }`
 */
export interface Tabs extends Record<HomeTab, object> {
  chat: { jump?: Jump };
  file: object;
}

export type TabName = keyof Tabs;

interface Layout {
  /** The side panel's tab. */
  view: TabName;
  /** Where in that tab the person was led. */
  place?: Tabs[TabName];
  /** The chosen tab to talk in, which every selection returns to. */
  home: HomeTab;
  panelOpen: boolean;
  /** The panel lies over the stage, in a narrow window. */
  drawer: boolean;
  barsOff: boolean;
  barsPeek: boolean;
  officeOff: boolean;
  /** The grid stands in the office's place. */
  grid: boolean;
  /** The agents whose conversations it holds; undefined while it shows all of them at a glance. */
  tiles?: readonly string[];
  /** The panel shows beside the conversations of the grid. */
  peek: boolean;
  railSlim: boolean;
  railW?: number;
  panelW?: number;
  /** By project folder. */
  terminals: Record<string, boolean>;
  termH: number;
  termSideW?: number;
  termCount: number;
  /** By agent: the path its File tab shows. */
  fileTab: Record<string, string | undefined>;
}

const TERMINALS = "qm.termByFolder";
export const MIN_PANEL = 340;
const MIN_DRAWER = 110;

const width = (key: string) => Number(recall(key)) || undefined;

function remembered(): Layout {
  const home: HomeTab = recall("qm.talk") === "terminal" ? "terminal" : "chat";
  const height = Number.parseFloat(recall("qm.termH") ?? "");
  return {
    view: home,
    place: undefined,
    home,
    panelOpen: true,
    drawer: false,
    barsOff: false,
    barsPeek: false,
    officeOff: recall("qm.officeHidden") === "1",
    grid: false,
    tiles: undefined,
    peek: false,
    railSlim: recall("qm.railSlim") === "1",
    railW: width("qm.railw"),
    panelW: width("qm.panelw"),
    terminals: recallSlots<boolean>(TERMINALS),
    termH: Number.isNaN(height) ? 230 : Math.max(MIN_DRAWER, height),
    termSideW: width("qm.termSideW"),
    termCount: 0,
    fileTab: {},
  };
}

export const useLayout = create<Layout>(remembered);

/** Begins with what the last window left. */
export function recallLayout(): void {
  useLayout.setState(remembered(), true);
}

/** The list of agents folds away while one is selected; who wants both in sight keeps a "0". */
export const foldsRoster = () => recall("qm.compact") !== "0";

const set = (change: Partial<Layout>) => useLayout.setState(change);
const px = (value: number | undefined) => (value === undefined ? "" : String(Math.round(value)));

export function showView<Name extends TabName>(view: Name, place?: Tabs[Name]): void {
  set({ view, place });
}

/** Another agent came back into view without being picked: where the last one's tab led is not its own. */
export function forgetPlace(): void {
  set({ place: undefined });
}

/** The shown tab is gone, or the agent has none like it. */
export function goHome(): void {
  showView(useLayout.getState().home);
}

export function chooseHome(home: HomeTab): void {
  keep("qm.talk", home);
  set({ home, view: home, place: undefined });
  keyboard.open();
}

const NARROW = "(max-width: 1100px)";

const isNarrow = () => matchMedia(NARROW).matches;

// The panel that shows stays as the window gets narrow: somebody may be writing there. A unit test has no window.
globalThis.matchMedia?.(NARROW).addEventListener("change", ({ matches }) => {
  if (matches) set({ drawer: useLayout.getState().panelOpen });
});

export function useNarrow(): boolean {
  return useSyncExternalStore((changed) => {
    const query = matchMedia(NARROW);
    return listen(query, "change", changed);
  }, isNarrow);
}

/** Which of its switches the side panel goes by now. */
const panelSwitch = () => (useLayout.getState().tiles ? "peek" : isNarrow() ? "drawer" : "panelOpen");

/** Brings the side panel into sight, in whichever form the window has it. */
export function showPanel(): void {
  set({ [panelSwitch()]: true });
}

export function togglePanel(): void {
  const name = panelSwitch();
  set({ [name]: !useLayout.getState()[name] });
}

/** An agent was picked: the panel comes along unless the agent stands in the grid. */
export function showPicked(agentId: string): void {
  set({ drawer: true });
  if (!useLayout.getState().tiles?.includes(agentId)) showPanel();
}

/** Whether the grid has the office's place, and the agents whose conversations stand in it. */
export function setGridShown(grid: boolean, tiles?: readonly string[]): void {
  const now = useLayout.getState();
  if (grid === now.grid && tiles?.join() === now.tiles?.join()) return;
  set({ grid, tiles, peek: now.peek && !now.tiles === !tiles });
}

/** In a narrow window the panel lies over the stage and may cover nearly all of it. */
export const widestPanel = (windowWidth = innerWidth, narrow = false) => windowWidth * (narrow ? 0.94 : 0.8);

/** Without a width the styles choose one. While it is dragged, it isn't kept yet. */
export function setPanelWidth(width: number | undefined, settled = true): void {
  const panelW = width && Math.round(Math.max(MIN_PANEL, Math.min(widestPanel(), width)));
  set({ panelW });
  if (settled) keep("qm.panelw", px(panelW));
}

export function toggleBars(): void {
  useLayout.setState(({ barsOff }) => ({ barsOff: !barsOff, barsPeek: false }));
}

export function peekBars(barsPeek: boolean): void {
  set({ barsPeek });
}

export function hideOffice(officeOff: boolean): void {
  keep("qm.officeHidden", officeOff ? "1" : "");
  set({ officeOff });
}

export function setRailWidth(railW: number | undefined): void {
  keep("qm.railw", px(railW));
  set({ railW });
}

export function toggleRail(): void {
  const railSlim = !useLayout.getState().railSlim;
  keep("qm.railSlim", railSlim ? "1" : "");
  set({ railSlim });
}

export function setTerminals(open: boolean): void {
  const folder = folderNow();
  if (!folder) return;
  keepSlot(TERMINALS, folder, open);
  useLayout.setState(({ terminals }) => ({ terminals: { ...terminals, [folder]: open } }));
  if (!open && document.activeElement?.closest("#terminal-drawer")) keyboard.open();
}

export function toggleTerminals(): void {
  setTerminals(!useLayout.getState().terminals[folderNow() ?? ""]);
}

export function useTerminalsOpen(): boolean {
  const folder = useFolder();
  return useLayout(({ terminals }) => folder !== null && terminals[folder] === true);
}

export function setDrawerHeight(height: number): void {
  const termH = Math.max(MIN_DRAWER, height);
  keep("qm.termH", px(termH));
  set({ termH });
}

export function setTermSideWidth(termSideW: number): void {
  keep("qm.termSideW", px(termSideW));
  set({ termSideW });
}

export function countTerminals(termCount: number): void {
  set({ termCount });
}

export function setFileTab(agentId: string, path: string | undefined): void {
  useLayout.setState(({ fileTab }) => ({ fileTab: { ...fileTab, [agentId]: path } }));
}
