// What a look may not cover stands in the browser's top layer, over the place that the page's layout gives it.
import { useModals } from "../ui/Modal";
import { onResize } from "../ui/together";

type Styles = Record<string, string>;

/** Nothing in a look's sheet goes before what an element says itself with importance. */
export function fix(element: HTMLElement, styles: Styles): void {
  for (const [name, value] of Object.entries(styles)) element.style.setProperty(name, value, "important");
}

const free = (element: HTMLElement, names: Iterable<string>) => {
  for (const name of names) element.style.removeProperty(name);
};

/** What lies over what, the lowest first. */
const LEVELS = ["message", "prompt", "bar"] as const;
type Level = (typeof LEVELS)[number];

const raised = new Map<HTMLElement, Level>();

/** Out of an open dialog nothing can be pressed, and what lies over it would only be in its way. */
const mayRise = (element: HTMLElement): boolean => {
  const dialog = useModals.getState().open.at(-1);
  return !dialog || dialog.contains(element);
};

function show(element: HTMLElement): void {
  element.hidePopover();
  element.showPopover();
}

/** Brings those that are `meant` over everything else in the page, with all that lies over them. */
function toTop(meant: (element: HTMLElement) => boolean): void {
  let from: number = LEVELS.length;
  for (const [at, level] of LEVELS.entries())
    for (const [element, its] of raised)
      if (its === level && mayRise(element) && (at > from || meant(element))) {
        show(element);
        from = Math.min(from, at);
      }
}

/** What shows itself on top, as a message of the window or a hint, must not cover what was raised before. */
const onToggle = (event: Event) => {
  const { target, newState } = event as ToggleEvent;
  if (newState === "open" && (target as Element).matches(".toasts, [role=tooltip]")) toTop(() => true);
};
/** A dialog comes over all, with what stands in it; what came while another was open has waited. */
const onDialog = () => toTop((element) => useModals.getState().open.length > 0 || !element.matches(":popover-open"));
let stop = () => {};

/** Holds an element above all that isn't a dialog or a menu. What it returns lets it go. */
export function holdOnTop(element: HTMLElement, level: Level): () => void {
  element.popover = "manual";
  if (!raised.size) {
    document.addEventListener("toggle", onToggle, true);
    stop = useModals.subscribe(onDialog);
  }
  raised.set(element, level);
  toTop((one) => one === element);
  return () => {
    raised.delete(element);
    if (!raised.size) {
      document.removeEventListener("toggle", onToggle, true);
      stop();
    }
    element.hidePopover();
    element.removeAttribute("popover");
  };
}

/** The most that a part's own styles may ask for. */
const LEAST_PX = 220;

/** How the parts of a chat share the window. */
interface Room {
  /** The narrowest that can be read. */
  narrow: number;
  /** The most that a part may insist on when there is no room. */
  insists: number;
  /** The message box keeps to the window's lower part, so that a prompt always has room over it. */
  lower: string;
  /** And a prompt keeps off the top, where the bar of a draft begins. */
  head: number;
}
const ALONE: Room = { narrow: 300, insists: 220, lower: "40vh", head: 130 };
/** Among other chats each keeps to its own place. */
const TILED: Room = { narrow: 160, insists: 80, lower: "100vh", head: 0 };

const boxes = new WeakMap<Element, string>();
/** The name by which a chat's prompt finds its message box. No look can know it. */
function boxIn(foot: Element): string {
  const name = boxes.get(foot) ?? secretName();
  boxes.set(foot, name);
  return name;
}
const secretName = () => `--q${crypto.randomUUID()}`;

/**
 * Lifts a part of a chat's foot out of the page and keeps it over `place`, which stands in its stead in the page's
 * layout. Wherever a look moves that, the part stays inside the window, and none covers another.
 */
export function raise(element: HTMLElement, place: HTMLElement, level: "message" | "prompt"): () => void {
  const isBox = level === "message";
  const { narrow, insists, lower, head } = place.closest(".pane") ? TILED : ALONE;
  const anchor = secretName();
  const box = boxIn(place.parentElement!);
  fix(place, { all: "initial", display: "block", "anchor-name": anchor });
  const styles: Styles = {
    display: "flex",
    position: "fixed",
    "anchor-name": isBox ? box : "none",
    "anchor-scope": "none",
    "position-anchor": anchor,
    "position-visibility": "always",
    "box-sizing": "border-box",
    height: "auto",
    "min-width": "0",
    "max-width": "none",
    margin: "0",
    top: "auto",
    right: "auto",
    left: `clamp(0px, anchor(left, 8px), 100vw - ${narrow}px)`,
    width: `clamp(${narrow}px, anchor-size(width, 480px), 100vw)`,
  };
  fix(element, styles);

  let wasEmpty = false;
  const measure = () => {
    if (!element.checkVisibility()) return;
    free(element, ["min-height"]);
    const least = Math.min(Number.parseFloat(getComputedStyle(element).minHeight) || 0, LEAST_PX);
    fix(element, { "min-height": "0", "max-height": isBox ? "40vh" : "60vh" });
    const whole = element.offsetHeight;
    place.toggleAttribute("data-empty", whole === 0);
    // What comes into it now is as new as a prompt of its own.
    if (wasEmpty && whole) toTop((one) => one === element);
    wasEmpty = whole === 0;
    fix(place, { flex: `0 ${isBox ? 99 : 1} ${whole}px`, "min-height": `${least}px` });
    const height = Math.max(Math.min(place.offsetHeight, whole), Math.min(whole, isBox ? insists / 2 : insists));
    // Held to a height only where there is no more room: it could never grow again.
    if (height < whole) fix(element, { "max-height": `${height}px` });
    const lowest = isBox ? "0px" : `anchor(${box} top, 0px)`;
    const highest = isBox ? `${lower} - ${height}px` : `100vh - ${height + head}px`;
    // At the top of its place, as it would stand in the page.
    const spare = Math.max(0, place.offsetHeight - height);
    fix(element, { bottom: `clamp(${lowest}, anchor(bottom, 16px) + ${spare}px, ${highest})` });
  };
  const letGo = holdOnTop(element, level);
  measure();
  const unwatch = onResize(measure, element, place);
  return () => {
    unwatch();
    letGo();
    free(element, [...Object.keys(styles), "min-height", "max-height", "bottom"]);
  };
}

/** Opens a list that belongs to a raised message box over the prompts above it, as menus do. */
export function openOverBox(list: HTMLElement): () => void {
  const styles: Styles = {
    position: "fixed",
    "position-anchor": boxIn(list.closest(".chat-foot")!),
    inset: "auto",
    bottom: "calc(anchor(top, 100px) + 6px)",
    left: "anchor(left, 8px)",
    width: "anchor-size(width, 480px)",
    margin: "0",
  };
  fix(list, styles);
  list.popover = "manual";
  list.showPopover();
  return () => {
    list.removeAttribute("popover");
    free(list, Object.keys(styles));
  };
}
