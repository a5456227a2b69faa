import { useEffect, useRef } from "react";

/**
 * Calls `action` when the view goes. React tells nobody that a field was left which goes away with the keyboard in it:
 * what was typed there is saved this way.
 */
export function useWhenGone(action: () => void): void {
  const latest = useRef(action);
  latest.current = action;
  useEffect(() => () => latest.current(), []);
}
