// Whether a look is on screen that the person's answers have to be kept from.
import { create } from "zustand";
import { hasLook, onLooks } from "../state/looks";
import { focusedElement } from "../ui/focus";
import { typingIn } from "../ui/shortcuts";

const useGuard = create(() => ({ on: false }));

/** What an agent waits for stands behind a wall. Without a look it stands in the page like everything else. */
export const useGuarded = (): boolean => useGuard(({ on }) => on);

const answering = () => {
  const focused = focusedElement();
  return typingIn(focused) && focused!.closest(".need-panel, .gate") !== null;
};

/** A prompt that changes its place begins anew, so a look waits for whoever is typing an answer. */
export function watchLooks(): () => void {
  const settle = () => {
    const on = hasLook();
    if (on !== useGuard.getState().on && !answering()) useGuard.setState({ on });
  };
  const soon = () => requestAnimationFrame(settle);
  const stop = onLooks(settle);
  document.addEventListener("focusout", soon);
  settle();
  return () => {
    stop();
    document.removeEventListener("focusout", soon);
    useGuard.setState({ on: false });
  };
}
