import { type KeyboardEvent, type MouseEvent, type Ref, type SyntheticEvent, useCallback, useRef } from "react";
import { typingIn, WRITES } from "../ui/shortcuts";
import { onResize, together } from "../ui/together";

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

/** Gives an element to a `ref` of either kind; gives what takes it back. */
function giveTo(ref: Ref<Element> | undefined, element: Element): () => void {
  if (typeof ref === "function") {
    const end = ref(element);
    return () => (end ? end() : ref(null));
  }
  if (ref) ref.current = element;
  return () => {
    if (ref) ref.current = null;
  };
}

/**
 * Keeps away the presses that were on their way to something else when a prompt came into sight: an Enter for the
 * message box, the second half of a double click. Goes on the element around the answers: a `ref` that it has already is
 * given here. `shown` changes with what the prompt says.
 */
export function useReadFirst(shown: string, given?: Ref<Element>) {
  const sight = useRef({ since: Number.POSITIVE_INFINITY });
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words have to be read again
  const ref = useCallback(
    (element: Element | null) => {
      if (!element) return;
      let isShown = false;
      const turn = (now: boolean) => {
        const latest = { since: Number.POSITIVE_INFINITY };
        sight.current = latest;
        isShown = now;
        // On a busy computer it is painted long after it was made.
        if (isShown)
          setTimeout(() => {
            latest.since = performance.now();
          });
      };
      turn(false);
      // What is hidden has no size.
      const onSize = ({ contentRect: { width } }: ResizeObserverEntry) => isShown !== width > 0 && turn(width > 0);
      return together(onResize(onSize, element), giveTo(given, element));
    },
    [shown, given],
  );

  /** Also a press is heard late there. */
  const isRead = (event: SyntheticEvent) =>
    Math.min(performance.now(), event.timeStamp) - sight.current.since >= READ_MS;
  const keepAway = (event: SyntheticEvent) => {
    event.preventDefault();
    event.stopPropagation();
  };
  return {
    ref,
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
