import type { MouseEvent } from "react";

/** An element's props. Some systems paste what was selected last then, into whatever the click gave the keyboard to. */
export const onMiddleClick = (act: () => void) => ({
  onMouseUp: (event: MouseEvent) => event.button === 1 && event.preventDefault(),
  onAuxClick: (event: MouseEvent) => event.button === 1 && act(),
});
