import { type ReactNode, type RefObject, useLayoutEffect, useRef } from "react";
import { useGuarded } from "./guarded";
import { openOverBox, raise } from "./raise";
import { Walled } from "./Wall";

/** What no look may hide, cover or restyle. Without a look it stands in the page as it is. */
export const Guarded = ({ children }: { children: ReactNode }) =>
  useGuarded() ? <Walled top="here">{children}</Walled> : children;

/** For what a look may restyle, but neither hide nor cover: goes on the element, which stays where it is. */
export function useOnTop(): RefObject<HTMLDivElement | null> {
  const element = useRef<HTMLDivElement>(null);
  const guarded = useGuarded();
  useLayoutEffect(() => {
    if (!guarded) return;
    const place = document.createElement("div");
    // Behind it: whatever comes to stand before the element is put right there, and so before the place.
    element.current!.after(place);
    const letGo = raise(element.current!, place, "message");
    return () => {
      letGo();
      place.remove();
    };
  }, [guarded]);
  return element;
}

/** For a list that opens over the message box while `open`. */
export function useOverBox(list: RefObject<HTMLElement | null>, open = true): void {
  const guarded = useGuarded();
  useLayoutEffect(() => {
    if (!guarded || !open) return;
    return openOverBox(list.current!);
  }, [guarded, open, list]);
}
