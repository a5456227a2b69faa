/**
 * A button says its hint to the keyboard that stepped to it, and to a pointer that came to it. One that only got the
 * keyboard back, from a menu or dialog that closed, says nothing, and neither does one under a pointer that rests since
 * something was pressed: its hint would lie over what is below for as long as nobody moves.
 */
export function watchHints(): void {
  let steps = false;
  let over: Element | undefined;
  let at = "";
  /** The pointer hasn't moved since something was pressed. */
  let rests = false;
  const onPress = () => {
    rests = true;
    over?.toggleAttribute("data-pressed", true);
  };
  const onPointer = (event: PointerEvent) => {
    const before = at;
    at = `${event.screenX} ${event.screenY}`;
    if (at !== before) rests = false;
    if (event.type !== "pointerover") return;
    const under = event.composedPath().find((one) => one instanceof Element && one.matches("[data-hint]"));
    if (under === over) return;
    over = under as Element | undefined;
    over?.toggleAttribute("data-pressed", rests);
  };
  const onKey = ({ key }: KeyboardEvent) => {
    steps = key === "Tab" || key.startsWith("Arrow");
    onPress();
  };
  const onFocus = (event: FocusEvent) => {
    // Behind a wall the event's own target is only the wall.
    const [target] = event.composedPath() as [Element];
    if (target.matches("[data-hint]")) target.toggleAttribute("data-unasked", !steps);
  };
  window.addEventListener("pointerover", onPointer, true);
  window.addEventListener("pointermove", onPointer, true);
  window.addEventListener("pointerdown", onPress, true);
  window.addEventListener("keydown", onKey, true);
  window.addEventListener("focusin", onFocus, true);
}
