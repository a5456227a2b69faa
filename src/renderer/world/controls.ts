import { listen, together } from "../ui/together";
import { wheelSteps } from "./zoom";

const DRAG_THRESHOLD = 4;

interface Deps {
  touched: () => void;
  zoomBy: (dir: number) => void;
  /** In the page's pixels. */
  drag: (dx: number, dy: number) => void;
}

/** Wheel and drag on the office's canvas. `dragged` stays set until the tap that ends a drag has passed. */
export function bindControls(canvas: HTMLCanvasElement, { touched, zoomBy, drag }: Deps) {
  const count = wheelSteps();
  const state = { dragged: false };
  let last: { x: number; y: number } | null = null;

  const wheel = (event: WheelEvent) => {
    event.preventDefault();
    touched();
    const step = count(event.deltaY, event.deltaMode, event.timeStamp);
    if (step) zoomBy(step);
  };
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return;
    // A timer may come later than the next click.
    state.dragged = false;
    last = { x: event.clientX, y: event.clientY };
    touched();
  };
  const move = (event: PointerEvent) => {
    if (!last) return;
    const [dx, dy] = [event.clientX - last.x, event.clientY - last.y];
    if (!state.dragged && Math.hypot(dx, dy) < DRAG_THRESHOLD) return;
    state.dragged = true;
    last = { x: event.clientX, y: event.clientY };
    touched();
    drag(dx, dy);
  };
  const release = () => {
    last = null;
    if (state.dragged) setTimeout(() => (state.dragged = false));
  };

  const unbind = together(
    listen(canvas, "wheel", wheel, { passive: false }),
    listen(canvas, "pointerdown", press),
    listen(window, "pointermove", move),
    listen(window, "pointerup", release),
    listen(window, "pointercancel", release),
  );
  return { state, unbind };
}
