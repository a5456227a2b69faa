/*
 * Keeps the bar's position in state and moves it by dragging, arrow keys or a change of the
 * window's size, each clamped to the window. Only a finished move is stored; steps of a drag and
 * refitting change just what is shown. Without a place the bar's style decides.
 */
import { type KeyboardEvent, type MouseEvent, type PointerEvent, type RefObject, useEffect, useState } from "react";
import { followPointer } from "../../ui/Grip";
import { listen } from "../../ui/together";
import { clampBar, type Place, storedPlace, storePlace } from "./barPlace";

const STEP = 12;
const LEAP = 48;
const ARROWS: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * Presses on the bar's real buttons must neither drag it nor put it back. The grip is a span, so
 * it still drags.
 */
const onButton = ({ target }: MouseEvent) => (target as Element).closest("button") !== null;

/** Where the bar stands, and how the pointer and the keyboard move it. Without a place it stands where its style says. */
export function usePlace(bar: RefObject<HTMLElement | null>) {
  const [place, setPlace] = useState(storedPlace);

  const inside = (to: Place): Place => {
    // A bar that is missing or not laid out has no width, so a fixed size stands in for the
    // clamping.
    const { offsetWidth: width = 0, offsetHeight: height = 0 } = bar.current ?? {};
    return clampBar(to, width ? { width, height } : { width: 640, height: 60 }, {
      width: innerWidth,
      height: innerHeight,
    });
  };
  const fitted = () => setPlace((now) => now && inside(now));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the window's size is what asks for it
  useEffect(() => {
    // It may have been another window's place. The stored one stays for a larger window.
    fitted();
    return listen(window, "resize", fitted);
  }, []);

  const store = (to: Place | undefined) => {
    setPlace(to);
    storePlace(to);
  };

  return {
    place,
    drag: {
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (event.button !== 0 || onButton(event)) return;
        const { left, top } = bar.current!.getBoundingClientRect();
        const { clientX, clientY } = event;
        // The bar's first corner plus the pointer's way: left 300, pressed at 350 and now at 400,
        // gives 350.
        const to = (at: { clientX: number; clientY: number }) =>
          inside({ x: left + at.clientX - clientX, y: top + at.clientY - clientY });
        const element = event.currentTarget;
        // A press released where it began stores nothing, so a plain click doesn't pin a bar that
        // has no place yet.
        const onUp = (at: globalThis.PointerEvent) => {
          if (at.clientX !== clientX || at.clientY !== clientY) store(to(at));
        };
        element.addEventListener("pointerup", onUp);
        // Each step only shows the new place; the end takes the extra listener off again, or later
        // releases would store old drags.
        followPointer(
          event,
          (at) => setPlace(to(at)),
          () => element.removeEventListener("pointerup", onUp),
        );
      },
      onDoubleClick: (event: MouseEvent) => onButton(event) || store(undefined),
    },
    onKeyDown(event: KeyboardEvent) {
      const arrow = ARROWS[event.key];
      if (event.key === "Home") store(undefined);
      else if (arrow) {
        // Measured on screen, so the arrows also work before the bar has any place.
        const { left, top } = bar.current!.getBoundingClientRect();
        const step = event.shiftKey ? LEAP : STEP;
        store(inside({ x: left + arrow[0] * step, y: top + arrow[1] * step }));
      } else return;
      // Reached only by keys that were used here; others go on to the page.
      event.preventDefault();
      event.stopPropagation();
    },
  };
}
