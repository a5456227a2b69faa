// What the person types goes through a field of the window, so that input methods, copy and paste work, and from there to
// the page.
import type { PreviewInput } from "../../shared/preview";
import { isWindowKey } from "../../shared/shortcuts";
import { isMac } from "../ui/shortcuts";

type Press = Pick<
  KeyboardEvent,
  | "key"
  | "code"
  | "keyCode"
  | "repeat"
  | "altKey"
  | "ctrlKey"
  | "metaKey"
  | "shiftKey"
  | "isComposing"
  | "getModifierState"
>;

/** Keys held, as the page is told of them. AltGr types characters, and no command. */
export function heldKeys(event: Pick<MouseEvent, "altKey" | "ctrlKey" | "metaKey" | "shiftKey" | "getModifierState">) {
  const types = event.getModifierState("AltGraph");
  return (
    (event.altKey && !types ? 1 : 0) +
    (event.ctrlKey && !types ? 2 : 0) +
    (event.metaKey ? 4 : 0) +
    (event.shiftKey ? 8 : 0)
  );
}

/** As in any browser. F5 counts also where the keyboard is elsewhere. */
export const isReload = (press: Press, inView: boolean, mac = isMac()): boolean =>
  press.key === "F5" || (inView && press.key.toLowerCase() === "r" && (heldKeys(press) & ~8) === (mac ? 4 : 2));

/** "window": the window's own; "field": it types into the field, which tells */
export type KeyMeaning = "window" | "field" | PreviewInput;

export function meaningOf(press: Press, mac = isMac()): KeyMeaning {
  if (isWindowKey(press)) return "window";
  const { key, code, keyCode, repeat, isComposing } = press;
  if (isComposing || key === "Process" || key === "Dead" || key === "Unidentified" || keyCode === 229) return "field";
  const held = heldKeys(press);
  const command = held === (mac ? 4 : 2);
  const withShift = held === (mac ? 12 : 10);
  const letter = key.toLowerCase();
  if (letter === "v" && (command || withShift)) return "field";
  if (command) {
    if (letter === "c") return { kind: "edit", command: "copy" };
    if (letter === "x") return { kind: "edit", command: "cut" };
    if (letter === "a") return { kind: "edit", command: "selectAll" };
    if (letter === "z") return { kind: "edit", command: "undo" };
    if (letter === "y" && !mac) return { kind: "edit", command: "redo" };
  }
  if (letter === "z" && withShift) return { kind: "edit", command: "redo" };
  return { kind: "key", does: "down", key, code, keyCode, repeat, held };
}
