import { setTimeout as pause } from "node:timers/promises";
import type { Bounds, Desktop, DesktopWindow } from "../../desktop";
import { isRecord } from "../../shared/clean";
import { inTurn } from "../../shared/inTurn";
import type { PanelSide } from "../../shared/notes/notes";
import { readJson, writeWhole } from "../base/files";
import { type Growth, growBounds, LEAST, placeFor, screenOf, shrinkBounds } from "./windowBounds";

const SAVE_MS = 300;
/** So long the keyboard may take to come to the window; some desktops keep it where it is. */
const FOCUS_MS = 500;

/** Without the room that a side panel takes. */
interface NotesWindowState extends Partial<Bounds> {
  pinned?: boolean;
}

/** One small window, made when it is first called for and hidden rather than closed. */
export type NotesWindow = ReturnType<typeof createNotesWindow>;

interface NotesWindowDeps {
  desktop: Pick<Desktop, "openWindow" | "screens">;
  /** Where its place is kept. */
  file: string;
  /** No window is shown. */
  hidden: boolean;
  onOpened(window: DesktopWindow): void;
}

function savedState(file: string): NotesWindowState {
  const saved = readJson(file);
  if (!isRecord(saved)) return {};
  const sizes = ["x", "y", "width", "height"].filter((name) => Number.isFinite(saved[name]));
  return { ...Object.fromEntries(sizes.map((name) => [name, saved[name]])), pinned: saved.pinned !== false };
}

export function createNotesWindow({ desktop, file, hidden, onOpened }: NotesWindowDeps) {
  let state = savedState(file);
  let current: DesktopWindow | undefined;
  let opening: Promise<DesktopWindow> | undefined;
  let growth: Growth | undefined;
  let saving: NodeJS.Timeout | undefined;
  let quitting = false;
  /** Each press of the shortcut, panel or change of its kind finds the window as the last one left it. */
  const next = inTurn();
  /** Whether it stays above all other windows. */
  const pinned = () => state.pinned !== false;

  function save(change: NotesWindowState) {
    state = { ...state, ...change };
    clearTimeout(saving);
    saving = setTimeout(() => writeWhole(file, JSON.stringify({ ...state, pinned: pinned() })), SAVE_MS);
  }

  async function open(): Promise<DesktopWindow> {
    const { x, y, ...size } = placeFor(state, await desktop.screens());
    const options = { fragment: "notes", title: "Quillmoor Notes", least: LEAST, size, position: { x, y } };
    const window = await desktop.openWindow({ ...options, onTop: pinned() }).catch((error) => {
      if (!pinned() || quitting) throw error;
      console.error("notes:", error.message);
      save({ pinned: false });
      return desktop.openWindow(options);
    });
    window.on("bounds", (bounds) => {
      if (window === current && !window.isMinimized()) save(growth ? shrinkBounds(bounds, growth) : bounds);
    });
    window.on("closed", ({ byPerson }) => {
      if (window !== current) return;
      current = undefined;
      growth = undefined;
      // It went with the main window that it hung on.
      if (!byPerson && !quitting && !window.isMinimized()) ensure().catch(() => {});
    });
    onOpened(window);
    return window;
  }

  /** All who ask while it opens get the same one. */
  async function ensure(): Promise<DesktopWindow> {
    if (current && !current.destroyed) return current;
    opening ??= open().finally(() => {
      opening = undefined;
    });
    current = await opening;
    return current;
  }

  async function show() {
    const window = await ensure();
    if (!hidden) await window.focus();
  }

  async function toggle() {
    if (current?.isFocused() && !current.isMinimized()) return current.minimize();
    await show();
    const window = current;
    if (!window || window.isFocused() || hidden) return;
    let off = () => {};
    const came = new Promise<void>((resolve) => {
      off = window.on("focus", () => resolve());
    });
    await Promise.race([came, pause(FOCUS_MS)]);
    off();
  }

  async function giveBack(window: DesktopWindow) {
    if (!growth) return;
    const before = shrinkBounds(await window.bounds(), growth);
    growth = undefined;
    await window.setBounds(before);
    save(before);
  }

  /** Room for a panel beside the note, or none; on which side it stands. */
  async function makeRoom(width: number): Promise<PanelSide | null> {
    const window = current;
    if (!window) return null;
    if (growth?.asked !== width) await giveBack(window);
    if (width <= 0) return null;
    if (!growth) {
      const bounds = await window.bounds();
      growth = growBounds(bounds, width, screenOf(bounds, await desktop.screens()));
      await window.setBounds(growth.after);
      growth.after = await window.bounds();
    }
    return growth.side;
  }

  /** Opens it as the kind of window that it is to be now. */
  async function replace() {
    const window = opening ? await ensure() : current;
    if (!window) return;
    await giveBack(window);
    const { x, y, width, height } = await window.bounds();
    save({ x, y, width, height });
    current = undefined;
    await window.close();
    await show();
  }

  return {
    show,
    hide: async () => current?.minimize(),
    // Who presses again while it opens wants it to come.
    /** Hides it when the person is in it, else brings it to them. */
    toggle: () => (opening ? show() : next(toggle)),
    /** Makes room for a panel so wide beside the note, or gives it back with 0. */
    side: (width: number) => next(() => makeRoom(width)),
    pinned,
    /** The browser has another kind of window for that: its page is loaded anew. */
    pin(on: boolean) {
      if (on === pinned()) return on;
      save({ pinned: on });
      if ((current || opening) && !hidden) next(replace).catch((error) => console.error("notes:", error));
      return on;
    },
    /** The app ends: the window isn't opened again. */
    quit() {
      quitting = true;
    },
  };
}
