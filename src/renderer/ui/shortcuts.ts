// The shortcut table as the person's keyboard names it.
import type { AgentActivity } from "../../shared/agents";
import type { KeyPress } from "../../shared/keyPress";
import { matches, type Place, SHORTCUTS, type Shortcut, shortcut } from "../../shared/shortcuts";

export { matches, PLACES, type Place, type Shortcut, tabNumber } from "../../shared/shortcuts";

const MAC: Readonly<Record<string, string>> = { Mod: "⌘", Ctrl: "⌃", Alt: "⌥", Shift: "⇧" };
const OTHER: Readonly<Record<string, string>> = { Mod: "Ctrl" };
const ARROWS: Readonly<Record<string, string>> = { ArrowUp: "↑", ArrowDown: "↓", ArrowLeft: "←", ArrowRight: "→" };

export function isMac(): boolean {
  return /mac/i.test(globalThis.navigator?.platform ?? "");
}

/** The button that shows a file in the system's file manager. */
export const SHOW_FILE = isMac() ? "Show in Finder" : "Show in folder";

export function showKey(combo: string, mac = isMac()): string {
  const names = mac ? MAC : OTHER;
  const parts = combo.split("+").map((part) => ARROWS[part] ?? names[part] ?? part);
  return parts.join(mac ? "" : "+");
}

function showKeys(row: Shortcut, mac = isMac()): string {
  return row.keys.map((combo) => showKey(combo, mac)).join(" ");
}

export function keysOf(id: string, mac = isMac()): string {
  return showKeys(shortcut(id), mac);
}

/** A hover hint: what the shortcut does, and its keys. */
export function hint(id: string, mac = isMac()): string {
  return `${shortcut(id).text} (${keysOf(id, mac)})`;
}

export function findShortcuts(query: string, place?: Place, mac = isMac()): Shortcut[] {
  const wanted = query.trim().toLowerCase();
  return SHORTCUTS.filter(
    (row) =>
      (!row.mac || mac) &&
      (!place || row.place === place) &&
      `${row.text} ${showKeys(row, mac)}`.toLowerCase().includes(wanted),
  );
}

/** Whether the element lies in something being typed in. */
export function typingIn(target: EventTarget | null | undefined): boolean {
  if (!(target instanceof Element)) return false;
  // Behind a wall it is what has the keyboard there.
  const inside = target.shadowRoot?.activeElement;
  if (inside) return typingIn(inside);
  return (
    target.closest('input, textarea, select, [role=textbox], [contenteditable]:not([contenteditable="false"])') !== null
  );
}

/** The keys that only write: no prompt takes them for an answer. */
export const WRITES = /^(?:[^\d\s]|Dead|Process)$/u;

export function jumpsToLatest(press: KeyPress, target: EventTarget | null | undefined): boolean {
  return matches(press, "latest") || (matches(press, "latest-away") && !typingIn(target));
}

export function sleepOrWake(activity: AgentActivity | undefined): "sleep" | "wake" {
  return activity === undefined || activity === "asleep" ? "wake" : "sleep";
}
