// How the window is laid out, and what of it is remembered.
import { useSyncExternalStore } from "react";
import { create } from "zustand";
import { keep, keepSlot, recall, recallSlots } from "../ui/memory";
import { folderNow, useFolder } from "./projects";

export type Talk = "chat" | "terminal";
export type View = Talk | "code" | "file";

export type CodeTab = "changes" | "files";

/** What the Code tab opens on: a file, perhaps at some of its lines, or only one of its own tabs. */
export interface OpenFile {
  /** Relative to the agent's folder. */
  path?: string;
  /** Without one, the files. */
  tab?: CodeTab;
  range?: { from: number; to: number };
}

interface Layout {
  /** The side panel's tab. */
  view: View;
  /** The chosen one of chat and terminal, which every selection returns to. */
  talk: Talk;
  /** Raised whenever the chat or terminal should take the keyboard. */
  focusTick: number;
  panelOpen: boolean;
  /** The panel lies over the stage, in a narrow window. */
  drawer: boolean;
  barsOff: boolean;
  barsPeek: boolean;
  officeOff: boolean;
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
  openFile?: OpenFile;
}

const TERMINALS = "qm.termByFolder";
export const MIN_PANEL = 340;
const MIN_DRAWER = 110;

const width = (key: string) => Number(recall(key)) || undefined;

function remembered(): Layout {
  const talk: Talk = recall("qm.talk") === "terminal" ? "terminal" : "chat";
  const height = Number.parseFloat(recall("qm.termH") ?? "");
  return {
    view: talk,
    talk,
    focusTick: 0,
    panelOpen: true,
    drawer: false,
    barsOff: false,
    barsPeek: false,
    officeOff: recall("qm.officeHidden") === "1",
    railSlim: recall("qm.railSlim") === "1",
    railW: width("qm.railw"),
    panelW: width("qm.panelw"),
    terminals: recallSlots<boolean>(TERMINALS),
    termH: Number.isNaN(height) ? 230 : Math.max(MIN_DRAWER, height),
    termSideW: width("qm.termSideW"),
    termCount: 0,
    fileTab: {},
    openFile: undefined,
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

export function showView(view: View, openFile?: OpenFile): void {
  set({ view, openFile });
}

/** Another agent came back into view without being picked: the last one's file is not its own. */
export function turnTo(agentId: string | null): void {
  useLayout.setState(({ view, talk, fileTab }) => ({
    view: view === "file" && !fileTab[agentId ?? ""] ? talk : view,
    openFile: undefined,
  }));
}

export function chooseTalk(talk: Talk): void {
  keep("qm.talk", talk);
  set({ talk, view: talk });
  takeFocus();
}

/** The shown chat or terminal takes the keyboard: whatever had it may be gone. */
export function takeFocus(): void {
  useLayout.setState(({ focusTick }) => ({ focusTick: focusTick + 1 }));
}

const NARROW = "(max-width: 1100px)";

export const isNarrow = () => matchMedia(NARROW).matches;

export function useNarrow(): boolean {
  return useSyncExternalStore((changed) => {
    const query = matchMedia(NARROW);
    query.addEventListener("change", changed);
    return () => query.removeEventListener("change", changed);
  }, isNarrow);
}

/** Brings the side panel into sight, in whichever form the window has it. */
export function showPanel(): void {
  set(isNarrow() ? { drawer: true } : { panelOpen: true });
}

export function togglePanel(): void {
  useLayout.setState(({ drawer, panelOpen }) => (isNarrow() ? { drawer: !drawer } : { panelOpen: !panelOpen }));
}

/** While it is dragged, a width isn't kept yet. */
export function setPanelWidth(panelW: number | undefined, settled = true): void {
  set({ panelW });
  if (settled) keep("qm.panelw", px(panelW));
}

export function clampPanel(value: number, windowWidth = innerWidth): number {
  return Math.round(Math.max(MIN_PANEL, Math.min(windowWidth * 0.8, value)));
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
