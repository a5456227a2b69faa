// Who has the keyboard. What the person opened has it from that moment on, also while it isn't there yet. What comes by
// itself, or late, gets it only from nobody who types. When something goes, who had it before has it again.

import { type RefObject, useLayoutEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { focusedElement, isKeyboardBeside } from "./focus";
import { followWriting, isPressed, isWriting } from "./press";
import { typingIn } from "./shortcuts";
import { listen } from "./together";

interface Focusable {
  focus(options?: FocusOptions): void;
}
type Target = Focusable | null | undefined;

const QUIETLY = { preventScroll: true };

// 1. It goes to something that is there.

/** What hangs under the pointer, or stands beside the page as a profile does, covers it only for who is at work there. */
const BESIDE = ".pop-anchor:not(:focus-within) .pop, [data-beside]:not(:focus-within)";
const OVER = `:is([role="menu"], [role="dialog"], dialog[open]):not(${BESIDE})`;

/** Something lies over the page: a menu or a dialog, which has the keyboard. What the given view stands in doesn't. */
export const covered = (view: Element | null = null) => {
  // The dialog with the keyboard is on top of the others.
  const top = document.activeElement?.closest("dialog");
  const around = top?.contains(view) ? top : document;
  return [...around.querySelectorAll(OVER)].some((one) => !one.contains(view) && one.checkVisibility());
};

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

/** What a press opens has the keyboard before the next key: on a busy computer that comes sooner than a picture. */
export function openAndFocus(open: () => void, find: () => Target): void {
  flushSync(open);
  focusOn(find());
}

// 2. What had it goes.

/** What had the keyboard has gone, and this takes over; whoever has gone on to something else stays there. */
export function takeOver(to: Target, options?: FocusOptions): void {
  if (document.activeElement?.matches("body, dialog, :disabled")) to?.focus(options);
}

/** What is off while its request is under way has the keyboard again after that, as far as nothing else has it. */
function waitFor(had: unknown): void {
  if (!(had instanceof HTMLButtonElement) || !had.disabled) return;
  const watch = new MutationObserver(() => {
    watch.disconnect();
    takeOver(had, QUIETLY);
  });
  watch.observe(had, { attributeFilter: ["disabled"] });
}
globalThis.addEventListener?.("focusout", (event) => waitFor(event.composedPath()[0]));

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

/** What just went leaves the keyboard to nobody: the button that opened it had made room for it. */
let isLeft = false;

/** As a `ref` of a button that makes room for what it opens: when that goes, the button comes back with the keyboard. */
export const comesBack = (button: HTMLElement | null): void => {
  if (isLeft) focusOn(button);
};

/** Returns what gives the keyboard back to what has it now; with `from` unless the person has gone on from there. */
export function remember(from?: Element): () => void {
  const before = focusedElement();
  return () => {
    if (from && !from.contains(focusedElement())) return;
    // What was typed for this one may be taken by now; another may still be on its way.
    const to = before?.isConnected ? before : [...allHeld].at(-1)?.field;
    if (to instanceof HTMLElement && to !== document.body) {
      waitFor(to);
      return to.focus(QUIETLY);
    }
    isLeft = true;
    queueMicrotask(() => (isLeft = false));
  };
}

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
    if (over?.contains(document.activeElement)) start?.focus(QUIETLY);
    else focusOn(start, QUIETLY);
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

// 3. Places to type in go by names: whoever opens one needn't know whether it is there yet.

/** What is typed in: an agent's message box, a terminal, a file. */
export interface Place {
  /** Of what it shows. */
  name: string;
  /** Of several side by side the one that is worked with. */
  picked: boolean;
  /** It can be typed in already. */
  isReady: boolean;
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

const shownPlaces = new Set<RefObject<Place>>();
export const places = (): Place[] => [...shownPlaces].map(({ current }) => current);

/** Makes a view a place to type in while it is `shown`. */
export function usePlace(shown: boolean, place: Place): void {
  const { name, picked, isReady } = place;
  const latest = useRef(place);
  useLayoutEffect(() => {
    latest.current = place;
  });

  useLayoutEffect(() => {
    if (!shown) return;
    shownPlaces.add(latest);
    return () => {
      shownPlaces.delete(latest);
      // Who leaves before it was there no longer means it, unless it moves to another place.
      queueMicrotask(() => places().some((one) => one.name === name) || takeKeys(name));
    };
  }, [name, shown]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it comes into sight, or can be typed in from now on
  useLayoutEffect(() => {
    if (!shown) return;
    const view = place.view()!;
    const focused = focusedElement();
    const goesOn = (typingIn(focused) && focused!.checkVisibility()) || isKeyboardBeside(view) || covered(view);
    if (isHeldFor(name) ? isReady : picked && !goesOn) give(place, true);
  }, [name, shown, isReady]);
}

/** Without a name the one that is worked with; of several views of an agent the one in use. */
function find(name?: string): RefObject<Place> | undefined {
  const found = [...shownPlaces].filter(
    ({ current: one }) => (name ? one.name === name : one.picked) && one.view()?.checkVisibility() === true,
  );
  return found.find(({ current }) => current.view()!.contains(document.activeElement)) ?? found.at(-1);
}

function give(place: Place, comes: boolean): void {
  const { name, isReady } = place;
  if (!isReady) {
    if (!isHeldFor(name)) holdKeys(name, place.view()?.closest("dialog") ?? undefined);
    return;
  }
  const typed = takeKeys(name);
  if (typed?.text) place.write(typed.text);
  // Who has gone on to something else stays there, and who writes a message goes on with it.
  if (typed?.here !== false) place.field(comes && !typed?.text)?.focus(QUIETLY);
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
  give(one.current, comes);
  const writes = followWriting();
  // What an agent asks may be drawn a picture later, and the press itself may still take the keyboard.
  requestAnimationFrame(() => {
    const { view, isReady, field } = one.current;
    if (shownPlaces.has(one) && isReady && !(typingIn(focusedElement()) && !view()?.contains(document.activeElement)))
      field(comes && !writes())?.focus(QUIETLY);
  });
}

/** It came by itself, or late. */
export function offer(name: string): void {
  const one = find(name);
  if (one && (isHeldFor(name) || leavesKeys(null))) give(one.current, false);
}

/** The same for a card, which may have an empty message box's. */
export function offerCard(card: HTMLElement): void {
  if (isFree(card)) card.focus(QUIETLY);
}

function isFree(card: Element): boolean {
  const focused = focusedElement();
  const root = card.getRootNode();
  const around = root instanceof ShadowRoot ? root.host : card;
  const beside = places().find((one) => one.view()?.contains(around));
  if (!beside) return !typingIn(focused);
  const view = beside.view()!;
  if (!focused || covered(view)) return false;
  if (!view.contains(document.activeElement)) return beside.picked && focused === document.body;
  return beside.givesWay!(focused);
}

// 4. What is typed before its place is there waits in a field that nobody sees.

interface Held {
  field: HTMLTextAreaElement;
  name?: string;
}
const allHeld = new Set<Held>();

const isHeldFor = (name: string) => [...allHeld].some((held) => held.name === name);

export interface Hold {
  /** What was opened goes by this name; what was typed `before` is for it, too. */
  name(name: string, before?: string): void;
  /** It comes with this answer, or not at all: `keep` gets what was typed for it then. */
  until<Answer>(answer: Promise<Answer>, keep?: (text: string) => void): Promise<Answer>;
  /** It doesn't come: the keyboard goes back, and what was typed with it. */
  end(): void;
}

/** Has the keyboard unseen, so that every layout and language writes as usual. */
function unseenField(around: Element, label: string): HTMLTextAreaElement {
  const field = document.createElement("textarea");
  field.className = "sr";
  field.ariaLabel = label;
  // Where typing scrolls nothing.
  Object.assign(field.style, { position: "fixed", top: "0" });
  // A press that reaches nothing, as the second one on a button that is off by then, leads nowhere.
  field.onblur = ({ relatedTarget: to }) => {
    if (!to || to instanceof HTMLDialogElement) field.focus(QUIETLY);
  };
  around.append(field);
  field.focus(QUIETLY);
  return field;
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
  const end = (keep?: (text: string) => void) => {
    if (!allHeld.has(held)) return;
    const { text, here } = remove(held);
    if (here) giveBack();
    if (keep) keep(text);
    else if (here) writeInto(from, text);
  };
  return {
    end: () => end(),
    name(name, before = "") {
      held.name = name;
      field.value = before + field.value;
    },
    until(answer, keep) {
      answer.catch(() => end(keep));
      return answer;
    },
  };
}

function remove(held: Held): { text: string; here: boolean } {
  const { field } = held;
  const taken = { text: field.value, here: document.activeElement === field };
  allHeld.delete(held);
  // It would take the keyboard along: no key would reach the window any more.
  field.onblur = null;
  field.remove();
  return taken;
}

/** What was typed for this one until now; `here` unless the person has gone on to something else. */
export function takeKeys(name: string): { text: string; here: boolean } | undefined {
  const its = [...allHeld].filter((held) => held.name === name).map(remove);
  return its.length ? { text: its.map(({ text }) => text).join(""), here: its.some(({ here }) => here) } : undefined;
}

/** As `withKeyboard`, for a field that may come late: what was typed since the press stands in it. */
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

/** As if it had been typed there: an editor hears of it, too. */
function writeInto(field: Element | null, text: string): void {
  if (!(field instanceof HTMLElement) || focusedElement() !== field) return;
  // A dialog that closes gives the keyboard back without the cursor's place, and an editor's only the editor knows.
  field.blur();
  const around = places().find((one) => one.isReady && one.view()?.contains(field));
  around?.field(false)?.focus(QUIETLY);
  const isPlace = around && focusedElement() === field;
  if (!isPlace) field.focus(QUIETLY);
  if (!text) return;
  if (isPlace) around.write(text);
  else document.execCommand("insertText", false, text);
}

/**
 * Opens a dialog; returns what gives the keyboard back. One that `asks` may come late, over who writes: no key of theirs
 * answers it, and what they typed since goes on in their field.
 */
export function openDialog(dialog: HTMLDialogElement, asks: boolean): () => void {
  const giveBack = remember();
  const from = focusedElement();
  const writes = asks && isWriting();
  dialog.showModal();
  const field = writes ? unseenField(dialog, "What you were writing") : undefined;
  return () => {
    // The browser has given it back by then, but without a cursor: what is typed right then would be lost.
    (document.activeElement as HTMLElement | null)?.blur();
    giveBack();
    // While React takes the dialog out it hears no event. By then another question may hold what is typed.
    if (field) queueMicrotask(() => writeInto(focusedElement()?.closest("dialog > .sr") ?? from, field.value));
  };
}
