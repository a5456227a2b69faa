// Every keyboard shortcut of the app, once: the sheet shows this table, hints quote it, and keys are tested against it.
import type { KeyPress } from "./keyPress";

/** Where a key works, in the sheet's order. */
export const PLACES = [
  "Anywhere",
  "Conversation",
  "Message box",
  "Terminal",
  "Changes",
  "Image editor",
  "Notes",
] as const;
export type Place = (typeof PLACES)[number];

export interface Shortcut {
  id: string;
  place: Place;
  text: string;
  /**
   * Modifiers and one key, joined by "+". "Mod" is Cmd or Ctrl, "Ctrl" the Control key itself.
   * "Esc", "1-9" and "click" are only shown: the code that handles them tests the key itself.
   */
  keys: readonly string[];
  /** Works only on a Mac. */
  mac?: true;
}

const row = (id: string, place: Place, text: string, ...keys: string[]): Shortcut => ({ id, place, text, keys });
const macRow = (id: string, place: Place, text: string, ...keys: string[]): Shortcut => ({
  ...row(id, place, text, ...keys),
  mac: true,
});

export const SHORTCUTS: readonly Shortcut[] = [
  row("palette", "Anywhere", "Command palette for the selected agent", "Mod+K"),
  row("office", "Anywhere", "Show or hide the office", "Mod+Alt+O"),
  row("full-screen", "Anywhere", "Hide or show the top bars, for the whole window", "Mod+Alt+F"),
  row("sleep-wake", "Anywhere", "Put the selected agent to sleep, or wake it", "Mod+Alt+S"),
  row("terminals", "Anywhere", "Show or hide the terminals", "Ctrl+`"),
  row("todos", "Anywhere", "Show or hide the todos", "Mod+Alt+B"),
  row("shortcuts", "Anywhere", "Show these shortcuts", "Mod+/"),
  row("workspace-switch", "Anywhere", "Previous or next workspace", "Shift+Mod+[", "Shift+Mod+]"),
  row("agent-switch", "Anywhere", "Previous or next agent in this workspace", "Shift+Ctrl+Tab", "Ctrl+Tab"),
  row("tab-jump", "Anywhere", "Go to the first, second … tab of the side panel", "Mod+Alt+1-9"),
  row("notes", "Anywhere", "Show or hide the notes window, from any app", "Alt+Shift+Mod+N"),
  row(
    "add-selection",
    "Anywhere",
    "Add the selected words, code or output to the message box as context",
    "Shift+Mod+L",
  ),
  row("close", "Anywhere", "Close a dialog, menu or card", "Esc"),
  row("resize-panel", "Anywhere", "Resize the side panel (on its edge)", "ArrowLeft", "ArrowRight"),
  row("chat-find", "Conversation", "Find in the conversation", "Mod+F"),
  row("find-step", "Conversation", "Older or newer match", "Enter", "Shift+Enter"),
  row("jump-messages", "Conversation", "Jump between your messages", "Alt+ArrowUp", "Alt+ArrowDown"),
  row("latest", "Conversation", "Jump to the latest message", "Mod+Alt+ArrowDown"),
  row("latest-away", "Conversation", "Jump to the latest message, when not typing in a box", "Mod+ArrowDown"),
  row(
    "answer",
    "Anywhere",
    "Go to what the agent asks you, and back; when it asks nothing, to the next that does",
    "Mod+J",
  ),
  row("stop", "Conversation", "Stop the agent while it works", "Esc"),
  row("send", "Message box", "Send", "Enter"),
  row("newline", "Message box", "New line", "Shift+Enter"),
  row("cycle-mode", "Message box", "Next permission mode", "Shift+Tab"),
  row("history", "Message box", "Earlier or later sent message", "ArrowUp", "ArrowDown"),
  row("search-sent", "Message box", "Search sent messages", "Ctrl+R"),
  row("accept", "Message box", "Accept a /command or @mention", "Tab"),
  row("undo-typing", "Message box", "Undo or redo typing", "Mod+Z", "Shift+Mod+Z"),
  macRow("term-find", "Terminal", "Find in the terminal output", "Mod+F"),
  macRow("term-clear", "Terminal", "Clear the terminal", "Mod+K"),
  row("term-open", "Terminal", "Open a link or file path", "Mod+click"),
  macRow("term-word", "Terminal", "Move by word", "Alt+ArrowLeft", "Alt+ArrowRight"),
  macRow("term-jump", "Terminal", "Jump between commands", "Mod+ArrowUp", "Mod+ArrowDown"),
  macRow("term-line", "Terminal", "Move to the start or end of the line", "Mod+ArrowLeft", "Mod+ArrowRight"),
  macRow("term-del-word", "Terminal", "Delete a word", "Alt+Backspace"),
  macRow("term-del-line", "Terminal", "Delete the line", "Mod+Backspace"),
  row("fold-unchanged", "Changes", "Fold or show unchanged code", "Mod+Alt+U"),
  row("undo", "Image editor", "Undo", "Mod+Z"),
  row("redo", "Image editor", "Redo", "Shift+Mod+Z"),
  row("editor-close", "Image editor", "Close the editor", "Esc"),
  row("note-task", "Notes", "Make the line a task", "Mod+Enter"),
  row("note-subtask", "Notes", "Make the line a subtask of the item above", "Shift+Mod+Enter"),
  row("note-ask", "Notes", "Ask an agent about the line, or give it the task", "Alt+Mod+Enter"),
  row("note-list", "Notes", "Start the next item of a list (on an empty item it ends the list)", "Enter"),
];

/** Keys that type something else with Option or Shift held: these are told by where they sit on the keyboard. */
const CODE: Readonly<Record<string, string>> = {
  "[": "BracketLeft",
  "]": "BracketRight",
  O: "KeyO",
  S: "KeyS",
  F: "KeyF",
  B: "KeyB",
};

export function shortcut(id: string): Shortcut {
  const found = SHORTCUTS.find((one) => one.id === id);
  if (!found) throw new Error(`No shortcut ${id}`);
  return found;
}

function pressed(press: KeyPress, combo: string): boolean {
  const modifiers = combo.split("+");
  const key = modifiers.pop()!;
  const has = (name: string) => modifiers.includes(name);
  // Find follows the keyboard's layout, as in every other program.
  const code = key === "F" && !has("Alt") ? undefined : CODE[key];
  const same =
    press.code && code
      ? press.code === code
      : /^[a-z]$/i.test(key)
        ? press.key.toLowerCase() === key.toLowerCase()
        : press.key === key;
  const command = has("Ctrl") ? press.ctrlKey && !press.metaKey : (press.metaKey || press.ctrlKey) === has("Mod");
  return same && command && press.shiftKey === has("Shift") && press.altKey === has("Alt");
}

/** Whether the key is one of the shortcut's; an id that isn't in the table throws. */
export function matches(press: KeyPress, id: string): boolean {
  return shortcut(id).keys.some((combo) => pressed(press, combo));
}

/** The side panel's tab that a key asks for, 1 to 9. Read from the key's place: Option with a digit types other characters. */
export function tabNumber(press: KeyPress): number | undefined {
  const digit = /^Digit([1-9])$/.exec(press.code)?.[1];
  if (!digit || !press.altKey || press.shiftKey || !(press.metaKey || press.ctrlKey)) return undefined;
  return Number(digit);
}

const OVER_PAGES = ["office", "todos", "sleep-wake", "latest", "answer", "full-screen", "palette", "shortcuts"];

/** The keys that stay the window's while a web page in it has the keyboard; all others are the page's. */
export const isWindowKey = (press: KeyPress): boolean =>
  tabNumber(press) !== undefined || OVER_PAGES.some((id) => matches(press, id));
