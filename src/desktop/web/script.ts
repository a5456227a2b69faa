/*
 * Builds, as source text, two functions to be run inside a web page, and types the messages they
 * send out. One replaces the page's clipboard writing and reports text through a window event; the
 * other listens for that event and for the person's input, and tells everything as JSON through a
 * binding. It also takes over lists, suggestions, pickers and file fields: the browser's own popup
 * is held back and a question with a fresh key goes out. The reply comes in through a function
 * left on the global object, which fills in the field and fires its events. Both halves of that
 * exchange share the field asked about, its options and the latest key.
 */
import type { PreviewQuestion } from "../../shared/preview";

/**
 * Picks the question of that kind and replaces its `id` and `box` with the number by which the
 * script matches an answer.
 */
type Asked<Kind> = Omit<Extract<PreviewQuestion, { kind: Kind }>, "id" | "box"> & { key: number };

/** What the script beside a page tells: the things that a browser draws over a page, which no picture shows. */
export type PageTold =
  | { kind: "pointer"; cursor: string; tooltip: string }
  | { kind: "title"; title: string }
  | { kind: "fullScreen"; on: boolean }
  | { kind: "copied"; text: string }
  | Asked<"list">
  | Asked<"field">
  | Asked<"files">
  | { kind: "over" };

export const WORLD = "desktop";
export const BINDING = "__desktopPage";
export const ANSWER = "__desktopAnswer";
export const PLACE = "__desktopPlace";
/**
 * Both scripts get this event name: `ownClipboard` dispatches under it and `script` listens for
 * it, so the two must be given the same one.
 */
const COPIED = "__desktopCopied";

/**
 * The template string turns the function into its source, so nothing it closes over comes along,
 * and what it needs must be passed as string arguments. For a function `f` and the names "a" and
 * "b" the result is `(source of f)("a","b")`.
 */
const call = (run: unknown, ...names: string[]) => `(${run})(${names.map((name) => JSON.stringify(name)).join()})`;

export const pageScript = () => call(script, BINDING, ANSWER, PLACE, COPIED);
export const clipboardScript = () => call(ownClipboard, COPIED);

/** Runs in the page: its browser has no clipboard that anybody could paste from. Uses nothing from outside itself. */
function ownClipboard(copied: string): void {
  // Browsers offer no `Clipboard` on insecure pages, and then there is nothing to replace.
  const clipboard = globalThis.Clipboard?.prototype;
  if (!clipboard) return;
  const write = clipboard.write;
  clipboard.writeText = async (text) => void dispatchEvent(new CustomEvent(copied, { detail: String(text) }));
  clipboard.write = async function (items) {
    // The first item that has plain text goes through the replaced `writeText`. Without one, such
    // as with a picture alone, the kept native method runs, and it needs the real clipboard as
    // `this`.
    const item = items.find(({ types }) => types.includes("text/plain"));
    return item ? this.writeText(await (await item.getType("text/plain")).text()) : write.call(this, items);
  };
}

/** Runs beside every document, out of reach of its scripts; uses nothing from outside itself. */
function script(binding: string, answerName: string, placeName: string, copiedName: string): void {
  const scope = globalThis as unknown as Record<string, unknown>;
  const tell = (told: PageTold) => (scope[binding] as ((text: string) => void) | undefined)?.(JSON.stringify(told));
  const isOnText = (x: number, y: number) => {
    // The browser answers with the nearest caret position even for a point in the blank beside a
    // line, so the boxes of the text itself are compared with the point.
    const range = document.caretRangeFromPoint?.(x, y);
    if (range?.startContainer.nodeType !== Node.TEXT_NODE) return false;
    range.selectNodeContents(range.startContainer);
    return [...range.getClientRects()].some((r) => x >= r.left && x <= r.right && y >= r.top && y <= r.bottom);
  };
  let last = "";
  addEventListener(
    "mousemove",
    ({ target, clientX, clientY }) => {
      if (!(target instanceof Element)) return;
      // Of a picture of the page's own only the shape that stands in for it.
      let cursor = getComputedStyle(target).cursor.split(",").at(-1)?.trim() ?? "";
      // The computed style stays "auto" where the browser would choose by what lies below, so that
      // choice is made here.
      if (cursor === "auto") cursor = isOnText(clientX, clientY) ? "text" : "default";
      const tooltip = target.closest<HTMLElement>("[title]")?.title.slice(0, 500) ?? "";
      if (last === cursor + tooltip) return;
      last = cursor + tooltip;
      tell({ kind: "pointer", cursor, tooltip });
    },
    { capture: true, passive: true },
  );
  addEventListener("fullscreenchange", () => tell({ kind: "fullScreen", on: document.fullscreenElement !== null }));

  const selected = (event: Event) => {
    const field = event.composedPath()[0];
    // The first entry of the path is the inner field even within an open shadow tree, where
    // `target` would name only the host. Passwords are left out. Where nothing is selected in the
    // field, the empty string falls through to the document's selection.
    const isField =
      field instanceof HTMLTextAreaElement || (field instanceof HTMLInputElement && field.type !== "password");
    return (isField && field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)) || String(getSelection());
  };
  const onCopy = (event: ClipboardEvent) => {
    // A page that cancels the event supplies its own text, so that counts instead of the
    // selection. This needs the page's handlers to have run first, hence no capture for these
    // listeners.
    const text = event.defaultPrevented ? event.clipboardData?.getData("text/plain") : selected(event);
    if (text) tell({ kind: "copied", text });
  };
  addEventListener("copy", onCopy);
  addEventListener("cut", onCopy);
  addEventListener(copiedName, (event) => tell({ kind: "copied", text: String((event as CustomEvent).detail) }));

  let title: string | undefined;
  const look = () => {
    // `title` starts undefined, so the first look tells even an empty title.
    if (document.title === title) return;
    title = document.title;
    tell({ kind: "title", title: title.slice(0, 500) });
  };
  const watchTitle = () => {
    look();
    const changes = { childList: true, subtree: true, characterData: true };
    new MutationObserver(look).observe(document.head ?? document, changes);
  };
  // Only the top document's title is told, and only once parsing is done, so that the head to
  // observe is there.
  if (self === top) {
    if (document.readyState === "loading") addEventListener("DOMContentLoaded", watchTitle);
    else watchTitle();
  }

  let key = 0;
  let asking: HTMLSelectElement | HTMLInputElement | undefined;
  // A numeric answer is an index into this array. For suggestions it holds only those that fit, so
  // an index here may differ from the one in the page's list.
  let options: HTMLOptionElement[] = [];
  let place: Element | undefined;
  const ask = (field: typeof asking, question: Parameters<typeof tell>[0], seen: Element | undefined = field) => {
    asking = field;
    place = seen;
    tell(question);
  };
  /** Also inside a component of the page's own. */
  const targetOf = (event: Event) => event.composedPath()[0];
  const listOf = (event: Event) => {
    const target = targetOf(event);
    const list = target instanceof Element ? target.closest("select") : null;
    // Only a drop-down opens a popup; one with `multiple` or several rows is drawn in the page and
    // handled there.
    return list && !list.multiple && list.size <= 1 && !list.disabled ? list : undefined;
  };
  const openList = (list: HTMLSelectElement | HTMLInputElement, from: Iterable<HTMLOptionElement>) => {
    options = [...from].slice(0, 2_000);
    const entries = options.map((option) => ({
      label: option.label.slice(0, 300),
      group: option.parentElement instanceof HTMLOptGroupElement ? option.parentElement.label.slice(0, 300) : "",
      disabled: option.disabled || !!option.closest("optgroup")?.disabled,
      selected: option.selected,
    }));
    if (entries.length) ask(list, { kind: "list", key: ++key, entries });
  };
  /** What a text field suggests, as far as it fits what is typed there. */
  const suggest = (event: Event) => {
    const field = targetOf(event);
    if (!(field instanceof HTMLInputElement) || !field.list || field.disabled || field.readOnly) return;
    event.preventDefault();
    // With "be" typed, an option with the value "32" and the label "Belgium" fits; with nothing
    // typed, all do. The line break keeps a match from running from the value into the label.
    const typed = field.value.toLowerCase();
    const fits = ({ label, value }: HTMLOptionElement) => `${value}\n${label}`.toLowerCase().includes(typed);
    openList(field, [...(field.list as HTMLDataListElement).options].filter(fits));
  };
  const end = () => {
    if (!asking) return;
    asking = undefined;
    tell({ kind: "over" });
  };
  addEventListener("wheel", end, { capture: true, passive: true });
  addEventListener(
    "mousedown",
    (event) => {
      // Any press closes the question before it, so this must come before a new one is asked.
      end();
      const list = event.button === 0 && event.isTrusted ? listOf(event) : undefined;
      if (!list) return;
      // This holds back the native popup but also the focus that a press gives, which is why the
      // list is focused by hand.
      event.preventDefault();
      list.focus();
      openList(list, list.options);
    },
    { capture: true },
  );
  addEventListener(
    "keydown",
    (press) => {
      if (!press.isTrusted) return;
      if (press.key === "ArrowDown") suggest(press);
      const list = listOf(press);
      const opens = press.key === " " || press.key === "F4" || (press.altKey && /^Arrow(Up|Down)$/.test(press.key));
      if (!list || !opens) return;
      press.preventDefault();
      openList(list, list.options);
    },
    { capture: true },
  );
  addEventListener(
    "click",
    (event) => {
      // A page's own button may pass the person's click on to a field that nobody sees.
      const field = targetOf(event);
      if (!(field instanceof HTMLInputElement) || field.type !== "file" || field.webkitdirectory) return;
      // A click made by the page's code isn't trusted, so recent activity of the person is what is
      // required instead.
      if (!navigator.userActivation.isActive) return;
      event.preventDefault();
      const button = document.activeElement;
      // For a hidden field the focused element becomes the place of the question, unless nothing
      // but the body has the focus.
      const seen = button && button !== document.body && !field.checkVisibility() ? button : field;
      ask(field, { kind: "files", key: ++key, accept: field.accept, multiple: field.multiple }, seen);
    },
    { capture: true },
  );
  const TYPES = ["date", "datetime-local", "month", "week", "time", "color"];
  addEventListener(
    "click",
    (event) => {
      const field = targetOf(event);
      if (!(field instanceof HTMLInputElement) || !event.isTrusted) return;
      // The rest of the field is for typing.
      if (field.type !== "color" && event.clientX < field.getBoundingClientRect().right - 30) return;
      // With its right edge at 400, a field gets here for a click at 380 but not at 365; a colour
      // field does for any.
      suggest(event);
      if (!TYPES.includes(field.type) || field.disabled || field.readOnly) return;
      const { type, value, min, max, step } = field;
      event.preventDefault();
      ask(field, { kind: "field", key: ++key, type: type as "date", value, min, max, step });
    },
    { capture: true },
  );

  /** For these the browser opens a tab of its own, and so would ask the site twice. */
  const openOnce = (event: MouseEvent) => {
    const { button, ctrlKey, metaKey, shiftKey } = event;
    const isForTab = button === 1 || (button === 0 && (ctrlKey || metaKey || shiftKey));
    const target = targetOf(event);
    const link = target instanceof Element && target.closest<HTMLAnchorElement>("a[href]:not([download])");
    if (!isForTab || !link || !event.isTrusted || event.defaultPrevented) return;
    if (!/^https?:/.test(link.href)) return;
    event.preventDefault();
    open(link.href);
  };
  // Without capture the page's handlers come first, so `defaultPrevented` shows whether the page
  // dealt with the click itself. Middle clicks arrive as "auxclick".
  addEventListener("click", openOnce);
  addEventListener("auxclick", openOnce);

  scope[placeName] = () => place;
  scope[answerName] = (asked: number, answer: string | number | boolean) => {
    // The question counts as over from here on. An answer of `false`, or one whose key isn't the
    // latest, changes nothing in the page.
    const element = asking;
    asking = undefined;
    if (!element || asked !== key || answer === false) return;
    // The browser gives it the files.
    if (element.type === "file") return element;
    if (typeof answer === "number") {
      // Choosing the option that a drop-down already shows ends without events, since nothing
      // changed.
      const option = options[answer];
      if (!option || option.disabled) return;
      if (element instanceof HTMLInputElement) element.value = option.value;
      else if (option.selected) return;
      else element.selectedIndex = option.index;
    } else element.value = String(answer);
    // Setting a value from a script fires no events, so the page would miss the change without
    // these two.
    element.dispatchEvent(new Event("input", { bubbles: true, composed: true }));
    element.dispatchEvent(new Event("change", { bubbles: true }));
    return;
  };
}
