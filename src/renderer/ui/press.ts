// What the person is doing right now: the latest press, what it was for, and whether they write.
import { focusedElement } from "./focus";
import { typingIn } from "./shortcuts";

/** Keys that write nothing by themselves: another one follows, or the person looks at another program. */
export const HELD = /^(?:Alt|AltGraph|CapsLock|Control|Meta|Shift)$/;
/** What a press there asks for may come late. */
const ASKS = "button, a, select, [type=checkbox], [type=radio], [role=option]";

let press: Event | undefined;
/** Keys and clicks so far, and whether the latest one wrote or moved the cursor, and asked for nothing. */
let count = 0;
let wrote = false;

/** A press lasts until all has heard of it and drawn what follows. */
export const isPressed = () => press !== undefined && press.eventPhase !== Event.NONE;

/** Whether the person is in the middle of a text: what comes now, they didn't ask for with their latest press. */
export function isWriting(): boolean {
  const focused = focusedElement();
  return wrote && !isPressed() && typingIn(focused) && !focused!.matches(ASKS);
}

/** Tells later whether the person has gone on to write: what they asked for before mustn't lead them away from that. */
export function followWriting(): () => boolean {
  const before = count;
  return () => count > before && typingIn(focusedElement());
}

function onPress(event: Event): void {
  // What it leads to, as another click, is over before it is.
  if (!isPressed()) press = event;
  const key = event instanceof KeyboardEvent ? event.key : "";
  if (event.type !== "mousedown" && (event.type !== "keydown" || HELD.test(key))) return;
  count++;
  wrote = !(event.composedPath()[0] as Element).closest?.(key === "Enter" ? `input, ${ASKS}` : ASKS);
}

/**
 * Arrow keys, Enter and Esc belong to an input method while it offers words, but no shortcut does: in Korean the last
 * syllable is always open. Editors and terminals know that themselves.
 */
function keepComposing(event: KeyboardEvent): void {
  const field = event.composedPath()[0] as Element;
  const isShortcut = event.ctrlKey || event.metaKey;
  if (event.isComposing && !isShortcut && field.matches("input, textarea:not(.xterm-helper-textarea)"))
    event.stopImmediatePropagation();
}

/** Where the latest key went down. */
let began: EventTarget | undefined;

/** An Enter that is still held from what was pressed before confirms nothing in what came since. */
function keepHeld(event: KeyboardEvent): void {
  const [at] = event.composedPath();
  if (!event.repeat) began = at;
  else if (event.key === "Enter" && at !== began) {
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}

const PRESSES = "keydown keyup mousedown mouseup click dblclick contextmenu submit input change cancel paste drop";
// A unit test has no window.
for (const name of PRESSES.split(" ")) globalThis.addEventListener?.(name, onPress, true);
globalThis.addEventListener?.("keydown", keepComposing, true);
globalThis.addEventListener?.("keydown", keepHeld, true);
