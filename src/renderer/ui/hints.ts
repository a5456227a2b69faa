/**
 * A button says its hint to the keyboard that stepped to it. One that only got the keyboard back, from a menu or dialog
 * that closed, says nothing: its hint would lie over what is below for as long as nobody presses a key.
 */
export function watchHints(): void {
  let steps = false;
  const onKey = ({ key }: KeyboardEvent) => {
    steps = key === "Tab" || key.startsWith("Arrow");
  };
  const onFocus = (event: FocusEvent) => {
    // Behind a wall the event's own target is only the wall.
    const [target] = event.composedPath() as [Element];
    if (target.matches("[data-hint]")) target.toggleAttribute("data-unasked", !steps);
  };
  window.addEventListener("keydown", onKey, true);
  window.addEventListener("focusin", onFocus, true);
}
