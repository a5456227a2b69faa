import { useEffect, useRef } from "react";
import { listen, together } from "../ui/together";

/**
 * Calls `action` when the view goes, alone or with its window. Nobody is told that a field was left which goes away with
 * the keyboard in it: what was typed there is saved this way.
 */
export function useWhenGone(action: () => void): void {
  const latest = useRef(action);
  latest.current = action;
  useEffect(() => {
    const act = () => latest.current();
    return together(listen(window, "pagehide", act), act);
  }, []);
}
