import {
  type AnimationEvent,
  type KeyboardEvent,
  type MouseEvent,
  type SyntheticEvent,
  useLayoutEffect,
  useRef,
} from "react";
import { typingIn, WRITES } from "../ui/shortcuts";

/** The keys that choose or confirm. */
const ANSWERS = /^(?:Enter| |\d)$/;
/** Nobody reads a prompt faster than this. */
export const READ_MS = 500;

/** The second half of a double click on an answer is meant for nothing: by then something else stands under it. */
function answerOnce(): void {
  const watch = new AbortController();
  const keepAway = (event: globalThis.MouseEvent) => {
    // A press of its own, which may begin another double click.
    if (event.detail < 2) return watch.abort();
    event.preventDefault();
    event.stopPropagation();
  };
  const options = { capture: true, signal: watch.signal };
  for (const part of ["mousedown", "click", "dblclick"] as const) window.addEventListener(part, keepAway, options);
  setTimeout(() => watch.abort(), READ_MS);
}

/**
 * Keeps away the presses that were on their way to something else when a prompt came into sight: an Enter for the
 * message box, the second half of a double click. Goes on the element around the answers, which has to run an
 * animation, for that starts anew whenever the element is shown. `shown` changes with what the prompt says.
 */
export function useReadFirst(shown: string) {
  const seen = useRef({ at: Number.POSITIVE_INFINITY });
  const begin = () => {
    const now = { at: Number.POSITIVE_INFINITY };
    seen.current = now;
    // On a busy computer it is painted long after it was made.
    requestAnimationFrame(() =>
      setTimeout(() => {
        now.at = performance.now();
      }),
    );
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words have to be read again
  useLayoutEffect(begin, [shown]);

  /** Also a press is heard late there. */
  const isRead = (event: SyntheticEvent) => Math.min(performance.now(), event.timeStamp) - seen.current.at >= READ_MS;
  const keepAway = (event: SyntheticEvent) => {
    event.preventDefault();
    event.stopPropagation();
  };
  return {
    onAnimationStart: (event: AnimationEvent) => {
      if (event.target === event.currentTarget) begin();
    },
    onClickCapture: (event: MouseEvent) => {
      if (!isRead(event)) keepAway(event);
      else if ((event.target as Element).closest(".answers, .send")) answerOnce();
    },
    onKeyDownCapture: (event: KeyboardEvent) => {
      // A key that is held down was pressed for what stood here before. In a field it goes on typing.
      const held = event.repeat && ANSWERS.test(event.key) && (event.key === "Enter" || !typingIn(event.target));
      const types = typingIn(event.target) && event.key !== "Enter";
      const harmless = types || event.key === "Tab" || event.key === "Escape" || WRITES.test(event.key);
      if (held || (!isRead(event) && !harmless)) keepAway(event);
    },
  };
}
