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

  canvas.addEventListener("wheel", wheel, { passive: false });
  canvas.addEventListener("pointerdown", press);
  window.addEventListener("pointermove", move);
  window.addEventListener("pointerup", release);
  window.addEventListener("pointercancel", release);
  return {
    state,
    unbind() {
      canvas.removeEventListener("wheel", wheel);
      canvas.removeEventListener("pointerdown", press);
      window.removeEventListener("pointermove", move);
      window.removeEventListener("pointerup", release);
      window.removeEventListener("pointercancel", release);
    },
  };
}
