// Who has the keyboard: what the person opened, from that moment on, also while it isn't there yet. What comes by itself
// gets it only from nobody who types, and letters that nothing would take begin a message.

import { type RefObject, useLayoutEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { findAll, focusedElement, isKeyboardBeside } from "./focus";
import { typingIn, WRITES } from "./shortcuts";
import { listen } from "./together";

interface Held {
  field: HTMLTextAreaElement;
  name?: string;
}

export interface Hold {
  /** What was opened goes by this name. */
  name(name: string): void;
  /** It comes with this answer, or not at all. */
  until<Answer>(answer: Promise<Answer>): Promise<Answer>;
  /** It doesn't come: the keyboard goes back, and what was typed with it. */
  end(): void;
}

const allHeld = new Set<Held>();

function remove(held: Held): { text: string; here: boolean } {
  const { field } = held;
  const taken = { text: field.value, here: document.activeElement === field };
  allHeld.delete(held);
  field.remove();
  return taken;
}

/** Has the keyboard unseen, so that every layout and language writes as usual. */
function unseenField(around: Element, label: string): HTMLTextAreaElement {
  const field = document.createElement("textarea");
  field.className = "sr";
  field.ariaLabel = label;
  // Where typing scrolls nothing.
  Object.assign(field.style, { position: "fixed", top: "0" });
  // A press that reaches nothing, as the second one on a button that is off by then, leads nowhere.
  field.addEventListener("blur", ({ relatedTarget: to }) => {
    if (!to || to instanceof HTMLDialogElement) field.focus({ preventScroll: true });
  });
  around.append(field);
  field.focus({ preventScroll: true });
  return field;
}

/** As if it had been typed there: an editor hears of it, too. */
function writeInto(field: Element | null, text: string): void {
  if (!(field instanceof HTMLElement) || focusedElement() !== field) return;
  // A dialog that closes gives the keyboard back without the cursor's place, and an editor's only the editor knows.
  field.blur();
  const around = [...all].find((one) => one.isReady && viewOf(one)?.contains(field))?.place.current;
  around?.field(false)?.focus({ preventScroll: true });
  const isPlace = around && focusedElement() === field;
  if (!isPlace) field.focus({ preventScroll: true });
  if (!text) return;
  if (isPlace) around.write(text);
  else if (!document.execCommand("insertText", false, text)) {
    // The code editor takes only what is pasted.
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", text);
    field.dispatchEvent(new ClipboardEvent("paste", { clipboardData }));
  }
}

/** Holds what is typed from now on, for what comes soon, in the dialog that was pressed in. */
export function holdKeys(name?: string, around = document.activeElement?.closest("dialog") ?? document.body): Hold {
  const giveBack = remember();
  const from = focusedElement();
  const field = unseenField(around, "Opening");
  field.addEventListener("keydown", (event) => {
    if (event.key !== "Tab" || event.ctrlKey || event.shiftKey) return;
    event.preventDefault();
    field.setRangeText("\t", field.selectionStart, field.selectionEnd, "end");
  });
  const held: Held = { field, name };
  // Behind an open dialog nothing takes the keyboard.
  if (document.activeElement === field) allHeld.add(held);
  else field.remove();
  const end = () => {
    if (!allHeld.has(held)) return;
    const { text, here } = remove(held);
    if (!here) return;
    giveBack();
    writeInto(from, text);
  };
  return {
    end,
    name(name) {
      held.name = name;
    },
    until(answer) {
      answer.catch(end);
      return answer;
    },
  };
}

const isHeldFor = (name: string) => [...allHeld].some((held) => held.name === name);

/** What was typed for this one until now; `here` unless the person has gone on to something else. */
export function takeKeys(name: string): { text: string; here: boolean } | undefined {
  const its = [...allHeld].filter((held) => held.name === name).map(remove);
  return its.length ? { text: its.map(({ text }) => text).join(""), here: its.some(({ here }) => here) } : undefined;
}

/** Returns what gives the keyboard back to what has it now; with `from` unless the person has gone on from there. */
export function remember(from?: Element): () => void {
  const before = focusedElement();
  return () => {
    if (from && !from.contains(focusedElement())) return;
    if (before instanceof HTMLElement && before.isConnected && before !== document.body)
      return before.focus({ preventScroll: true });
    isLeft = true;
    queueMicrotask(() => {
      isLeft = false;
    });
  };
}

/** What just went leaves the keyboard to nobody: the button that opened it had made room for it. */
let isLeft = false;

/** As a `ref` of a button that makes room for what it opens: when that goes, the button comes back with the keyboard. */
export const comesBack = (button: HTMLElement | null): void => {
  if (isLeft) focusOn(button);
};

const STARTS = [":is([aria-checked=true], [aria-current=true]):enabled", ":is(button, input):enabled"];

/**
 * As a `ref`, of what the person opened: it has the keyboard before the next key, and when it goes, who had it before has
 * it again. A menu begins at what is chosen in it, or at its first entry, and so does a form; there it is again when what
 * had it is off or gone. Whoever types in what it comes `over` goes on here, also when it comes late.
 */
export function withKeyboard(element: HTMLElement | null, over?: Element | null) {
  if (!element) return;
  const begin = () => {
    const isOne = element.matches("[tabindex], button, input, select, textarea");
    const start = isOne ? element : STARTS.map((one) => element.querySelector<HTMLElement>(one)).find(Boolean);
    if (over?.contains(document.activeElement)) start?.focus({ preventScroll: true });
    else focusOn(start, { preventScroll: true });
    start?.scrollIntoView({ block: "nearest" });
  };
  const giveBack = remember(element);
  begin();
  const stop = whenGone(element, begin);
  return () => {
    stop();
    giveBack();
  };
}

/**
 * Opens a dialog; returns what gives the keyboard back. One that `asks` may come late, over who writes: no key of theirs
 * answers it, and what they typed since goes on in their field.
 */
export function openDialog(dialog: HTMLDialogElement, asks: boolean): () => void {
  const giveBack = remember();
  const from = focusedElement();
  const writes = asks && wrote && !isPressed() && typingIn(from) && !from!.matches(ASKS);
  dialog.showModal();
  const field = writes ? unseenField(dialog, "What you were writing") : undefined;
  return () => {
    giveBack();
    // While React takes the dialog out it hears no event. By then another question may hold what is typed.
    if (field) queueMicrotask(() => writeInto(focusedElement()?.closest("dialog > .sr") ?? from, field.value));
  };
}

/** The same for a field that may come late: what was typed since the press stands in it. */
export function withLatest(field: HTMLElement | null) {
  const held = [...allHeld].at(-1);
  const typed = held?.field.value;
  // Under a dialog it goes on once that closes.
  if (held && document.activeElement === held.field) remove(held);
  else if (held) held.field.value = "";
  const end = withKeyboard(field);
  if (typed) writeInto(field, typed);
  return end;
}

interface Focusable {
  focus(options?: FocusOptions): void;
}
type Target = Focusable | null | undefined;

/** The latest press: it lasts until all has heard of it and drawn what follows. */
let press: Event | undefined;
/** It wrote or moved the cursor, and asked for nothing. */
let wrote = false;
const ASKS = "button, a, select, [type=checkbox], [type=radio], [role=option]";
const isPressed = () => press !== undefined && press.eventPhase !== Event.NONE;
const onPress = (event: Event) => {
  // What it leads to, as another click, is over before it is.
  if (!isPressed()) press = event;
  const key = event instanceof KeyboardEvent ? event.key : "";
  if (event.type === "mousedown" || (event.type === "keydown" && !HELD.test(key)))
    wrote = !(event.composedPath()[0] as Element).closest?.(key === "Enter" ? `input, ${ASKS}` : ASKS);
};
const PRESSES = "keydown keyup mousedown mouseup click dblclick contextmenu submit input change cancel paste drop";
// A unit test has no window.
for (const name of PRESSES.split(" ")) globalThis.addEventListener?.(name, onPress, true);

/**
 * Arrow keys, Enter and Esc belong to an input method while it offers words, but no shortcut does: in Korean the last
 * syllable is always open. Editors and terminals know that themselves.
 */
const keepComposing = (event: KeyboardEvent) => {
  const field = event.composedPath()[0] as Element;
  const isShortcut = event.ctrlKey || event.metaKey;
  if (event.isComposing && !isShortcut && field.matches("input, textarea:not(.xterm-helper-textarea)"))
    event.stopImmediatePropagation();
};
globalThis.addEventListener?.("keydown", keepComposing, true);

/** Whoever types elsewhere, or chooses in a menu, goes on there. */
const leavesKeys = (to: Target) => {
  const focused = focusedElement();
  return !(typingIn(focused) && focused!.checkVisibility()) && !covered(to instanceof Element ? to : null);
};

/** A press leads there: to a field, a row, an editor. What comes later than that is only offered. */
export function focusOn(to: Target, options?: FocusOptions): void {
  if (isPressed() || leavesKeys(to)) to?.focus(options);
}

/** The same for a field whose text the next letter replaces. */
export const writeOver = (field: HTMLInputElement | null): void => field?.select();

/** What had the keyboard has gone, and this takes over; whoever has gone on to something else stays there. */
export function takeOver(to: Target, options?: FocusOptions): void {
  if (document.activeElement?.matches("body, dialog, :disabled")) to?.focus(options);
}

/** What is off while its request is under way has the keyboard again after that, as far as nothing else has it. */
globalThis.addEventListener?.("focusout", (event) => {
  const had = event.composedPath()[0];
  if (!(had instanceof HTMLButtonElement) || !had.disabled) return;
  const watch = new MutationObserver(() => {
    watch.disconnect();
    takeOver(had, { preventScroll: true });
  });
  watch.observe(had, { attributeFilter: ["disabled"] });
});

/** What hangs under the pointer, or stands beside the page as a profile does, covers it only for who is at work there. */
const BESIDE = ".pop-anchor:not(:focus-within) .pop, [data-beside]:not(:focus-within)";
const OVER = `:is([role="menu"], [role="dialog"], dialog[open]):not(${BESIDE})`;

/** Something lies over the page: a menu or a dialog, which has the keyboard. What the given view stands in doesn't. */
export const covered = (view: Element | null = null) => {
  // The dialog with the keyboard is on top of the others.
  const top = document.activeElement?.closest("dialog");
  return [...(top?.contains(view) ? top : document).querySelectorAll(OVER)].some(
    (one) => !one.contains(view) && one.checkVisibility(),
  );
};

/** What is typed in: an agent's message box, a terminal. */
export interface Place {
  view(): Element | null | undefined;
  /** What has the keyboard there. `comes`: the person came to it, not back from something that had it for a while. */
  field(comes: boolean): Target;
  /** What was typed for it before it was there. */
  write(text: string): void;
  /** Begins a message with the digits before, if any, and the letter that is being pressed. */
  begin?(digits: string): void;
  /** For so long a digit that is pressed there may begin one. */
  digitsWait?(focused: Element): number;
  /** Whether what has the keyboard there leaves it to a card that comes. */
  givesWay?(focused: Element): boolean;
}

interface Standing {
  /** Of several side by side the one that is worked with. */
  picked: boolean;
  /** It can be typed in already. */
  isReady: boolean;
}

interface Shown extends Standing {
  name: string;
  place: RefObject<Place>;
}

const all = new Set<Shown>();

const viewOf = ({ place }: Shown) => place.current.view();

/** Without a name the one that is worked with; of several views of an agent the one in use. */
function find(name?: string): Shown | undefined {
  const found = [...all].filter(
    (one) => (name ? one.name === name : one.picked) && viewOf(one)?.checkVisibility() === true,
  );
  return found.find((one) => viewOf(one)!.contains(document.activeElement)) ?? found.at(-1);
}

function give({ name, isReady, place }: Shown, comes: boolean): void {
  if (!isReady) {
    if (!isHeldFor(name)) holdKeys(name, place.current.view()?.closest("dialog") ?? undefined);
    return;
  }
  const typed = takeKeys(name);
  if (typed?.text) place.current.write(typed.text);
  // Who has gone on to something else stays there, and who writes a message goes on with it.
  if (typed?.here !== false) place.current.field(comes && !typed?.text)?.focus({ preventScroll: true });
}

/** Keys that write nothing by themselves: another one follows, or the person looks at another program. */
const HELD = /^(?:Alt|AltGraph|CapsLock|Control|Meta|Shift)$/;

/** Tells later whether the person has gone on to write: what they asked for before mustn't lead them away from that. */
export function followWriting(): () => boolean {
  const listeners = new AbortController();
  const onPress = (event: Event) => !(event instanceof KeyboardEvent && HELD.test(event.key)) && listeners.abort();
  for (const press of ["keydown", "mousedown"])
    addEventListener(press, onPress, { capture: true, signal: listeners.signal });
  return () => listeners.signal.aborted && typingIn(focusedElement());
}

/**
 * The person asked for it: it has the keyboard before the next key. Without a name the agent that is worked with, whatever
 * shows of it.
 */
export function open(name?: string, comes = false): void {
  const left = [...allHeld].filter(({ field }) => field !== document.activeElement);
  // What the press changed stands in the page only then.
  flushSync(() => {});
  // What was typed for it went there as it came into sight; whoever has gone on to something else stays there.
  if (left.every((held) => allHeld.has(held))) turnTo(name, comes);
}

/** The same while the page is being drawn. */
export function turnTo(name?: string, comes = false): void {
  const one = find(name);
  if (!one) return;
  give(one, comes);
  const writes = followWriting();
  // What an agent asks may be drawn a picture later, and the press itself may still take the keyboard.
  requestAnimationFrame(() => {
    const view = viewOf(one);
    if (all.has(one) && one.isReady && !(typingIn(focusedElement()) && !view?.contains(document.activeElement)))
      one.place.current.field(comes && !writes())?.focus({ preventScroll: true });
  });
}

/** Whether a card that came by itself may take the keyboard. */
function isFree(card: Element): boolean {
  const focused = focusedElement();
  const root = card.getRootNode();
  const around = root instanceof ShadowRoot ? root.host : card;
  const beside = [...all].find((one) => viewOf(one)?.contains(around));
  if (!beside) return !typingIn(focused);
  const view = viewOf(beside)!;
  if (!focused || covered(view)) return false;
  if (!view.contains(document.activeElement)) return beside.picked && focused === document.body;
  return beside.place.current.givesWay!(focused);
}

/** The same for a card, which may have an empty message box's. */
export function offerCard(card: HTMLElement): void {
  if (isFree(card)) card.focus({ preventScroll: true });
}

/** Something came by itself, or late. */
export function offer(to: string | Focusable): void {
  const isPlace = typeof to === "string";
  if (!leavesKeys(isPlace ? null : to)) return;
  if (!isPlace) to.focus();
  else {
    const one = find(to);
    if (one) give(one, false);
  }
}

/** What a press opens has the keyboard before the next key: on a busy computer that comes sooner than a picture. */
export function openAndFocus(open: () => void, find: () => Target): void {
  flushSync(open);
  focusOn(find());
}

/**
 * The button that was pressed, or the field that had the keyboard, may be gone by then: keys would go nowhere, and
 * neither Esc nor Ctrl+F would reach the view. Calls `onLost` then, with what had it; returns what ends it.
 */
export function whenGone(view: HTMLElement, onLost: (had: Element) => void): () => void {
  const gone = (element: HTMLElement) => !element.checkVisibility() || element.matches(":disabled");
  const onLeave = (event: FocusEvent) => {
    if (event.relatedTarget) return;
    // Behind a wall the event's own target is only the wall.
    const had = event.composedPath()[0] as HTMLElement;
    // Before the next key, and once the view is drawn that is just being changed.
    queueMicrotask(() => {
      const nowhere = document.activeElement === document.body && view.checkVisibility() && !covered(view);
      if (nowhere && gone(had)) onLost(had);
    });
  };
  return listen(view, "focusout", onLeave);
}

const AROUND = "header, aside, :is(nav, [role=toolbar]):not(.chat *)";

/** Nothing has the keyboard, or a button around the views that was pressed before. */
export const isIdle = (target: EventTarget | null) =>
  target === document.body || (target instanceof HTMLButtonElement && target.closest(AROUND) !== null);

/** What is pasted is written, too. */
const writes = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  !altKey && (ctrlKey || metaKey ? /^v$/i : WRITES).test(key);

/** What was just pressed where a digit leads to an answer, or nowhere. */
let digits = { text: "", until: 0 };

/**
 * Whoever begins to write means the message: a prompt or a button that was pressed has the keyboard, or nothing. A digit
 * belongs to it once more is typed right behind, as in "1. First the tests".
 */
function beginMessage(event: KeyboardEvent): void {
  const { key, target, timeStamp } = event;
  if (HELD.test(key)) return;
  const before = timeStamp < digits.until ? digits.text : "";
  digits = { text: "", until: 0 };
  const focused = focusedElement()!;
  if (typingIn(focused)) return;
  // Where nothing in a dialog has it, its first field is meant. A large window begins on its list.
  if (focused.matches("dialog:not(.room)") && writes(event))
    focusOn(findAll(focused, "textarea, input:not([type])").find((one) => one.checkVisibility()));
  const boxes = [...all].filter(
    (one) => one.place.current.begin && viewOf(one)?.checkVisibility() && !covered(viewOf(one)),
  );
  const around = boxes.find((one) => target instanceof Node && viewOf(one)!.contains(target));
  const box = (around ?? (isIdle(target) ? boxes.findLast(({ picked }) => picked) : undefined))?.place.current;
  if (!box) return;
  const waits = box.digitsWait!(focused);
  const isPlain = !(event.ctrlKey || event.metaKey || event.altKey || event.repeat);
  if (isPlain && /^\d$/.test(key)) digits = { text: before + key, until: timeStamp + waits };
  else if (isPlain && key === " " && (before || waits === Number.POSITIVE_INFINITY)) {
    box.begin!(before);
    // A card would keep it.
    event.stopPropagation();
  } else if (writes(event)) box.begin!(before);
}

/** Makes a view a place to type in while it is `shown`, by the name of what it shows. */
export function usePlace(name: string, shown: boolean, standing: Standing, place: Place): void {
  const { picked, isReady } = standing;
  const latest = useRef(place);
  const one = useRef<Shown>({ name, ...standing, place: latest });
  useLayoutEffect(() => {
    latest.current = place;
    Object.assign(one.current, { name, ...standing });
  });

  useLayoutEffect(() => {
    if (!shown) return;
    const { current } = one;
    // One for all places, ahead of the cards: one that nobody can have read yet lets no digit through.
    addEventListener("keydown", beginMessage, true);
    all.add(current);
    return () => {
      all.delete(current);
      // Who leaves before it was there no longer means it, unless it moves to another place.
      queueMicrotask(() => [...all].some((one) => one.name === name) || takeKeys(name));
    };
  }, [name, shown]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it comes into sight, or can be typed in from now on
  useLayoutEffect(() => {
    if (!shown) return;
    const view = latest.current.view()!;
    const focused = focusedElement();
    const goesOn = (typingIn(focused) && focused!.checkVisibility()) || isKeyboardBeside(view) || covered(view);
    if (isHeldFor(name) ? isReady : picked && !goesOn) give(one.current, true);
  }, [name, shown, isReady]);
}
