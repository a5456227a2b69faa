import { takeOver } from "../../ui/keyboard";
import { toast } from "../../ui/toasts";
import { listen, together } from "../../ui/together";

/** Nobody clicks so often in a second, or comes back from somewhere else so often in ten. */
const MOST = 6;
const [CLICKS_MS, TAKEN_MS] = [1_000, 10_000];
export const STOPPED = "qm-widget-stopped";

/**
 * What the person types is never a widget's. A click gives it the keyboard, and lets it take that again: it is given
 * back each time, and a widget that goes on is stopped.
 */
export function keepKeys(): () => void {
  let had: EventTarget | undefined;
  let taken: { at: number; clicked: boolean }[] = [];
  let typed = false;
  const onKey = () => {
    typed = true;
  };
  const onLeave = (event: FocusEvent) => {
    // Behind a wall the event's own target is only the wall.
    had = event.composedPath()[0];
  };
  const focusAgain = () => had instanceof HTMLElement && takeOver(had, { preventScroll: true });
  const giveBack = () => {
    const frame = document.activeElement;
    if (!(frame instanceof HTMLIFrameElement) || !frame.matches(".wd-frame")) return;
    frame.blur();
    focusAgain();
    const now = performance.now();
    // Its clicks can't be seen here, but whoever types or points elsewhere made none. On a busy computer a widget isn't quick.
    const clicked = !typed && frame.matches(":hover");
    typed = false;
    taken = [...taken.filter((one) => one.at > now - (one.clicked ? CLICKS_MS : TAKEN_MS)), { at: now, clicked }];
    if (taken.length <= MOST) return;
    taken = [];
    frame.dispatchEvent(new Event(STOPPED));
    toast(`${frame.title} was stopped: it kept taking the keyboard from you.`);
    // It may have been quicker once more, and the keyboard goes with it.
    setTimeout(focusAgain, 100);
  };
  // While the window is still losing it, it can't be had back.
  const onBlur = () => void setTimeout(giveBack);
  return together(
    listen(window, "keydown", onKey, true),
    listen(window, "focusout", onLeave),
    listen(window, "blur", onBlur),
  );
}
