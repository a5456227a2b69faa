import { toast } from "../../ui/toasts";

/** A click on a widget takes the keyboard, too. Nobody clicks so often within a second, or so often between keys. */
const MOST = { withinSecond: 10, betweenKeys: 4 };
export const STOPPED = "qm-widget-stopped";

/**
 * What the person types is never a widget's. The browser lets a frame take the keyboard by itself, so it is given back
 * at once, and a widget that goes on taking it is stopped.
 */
export function keepKeys(): () => void {
  let had: EventTarget | null = null;
  let typed = false;
  let betweenKeys = 0;
  let taken: number[] = [];

  const giveBack = () => {
    const frame = document.activeElement;
    if (!(frame instanceof HTMLIFrameElement) || !frame.matches(".wd-frame")) return;
    frame.blur();
    if (had instanceof HTMLElement) had.focus({ preventScroll: true });
    const now = performance.now();
    taken = [...taken.filter((at) => at > now - 1_000), now];
    if (typed) betweenKeys++;
    typed = false;
    if (taken.length <= MOST.withinSecond && betweenKeys <= MOST.betweenKeys) return;
    taken = [];
    betweenKeys = 0;
    frame.dispatchEvent(new Event(STOPPED));
    toast(`${frame.title} was stopped: it kept taking the keyboard from you.`);
  };
  const listeners = {
    focusout: ({ target }: FocusEvent) => {
      had = target;
    },
    // While the window is still losing it, it can't be had back.
    blur: () => void setTimeout(giveBack),
    keydown: () => {
      typed = true;
    },
    pointermove: () => {
      betweenKeys = 0;
    },
  };
  const all = Object.entries(listeners) as [string, EventListener][];
  for (const [name, listener] of all) addEventListener(name, listener);
  return () => {
    for (const [name, listener] of all) removeEventListener(name, listener);
  };
}
