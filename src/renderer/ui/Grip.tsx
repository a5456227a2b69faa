import type { KeyboardEvent, PointerEvent } from "react";

interface GripProps {
  className: string;
  label: string;
  value?: number;
  min?: number;
  max?: number;
  /** What each arrow key adds. */
  steps: Record<"ArrowLeft" | "ArrowRight", number>;
  /** The pointer took it: gives what hears where it is dragged. */
  onGrab(grip: HTMLElement): (at: globalThis.PointerEvent) => void;
  /** It was let go. */
  onDrop?(): void;
  onStep(by: number, grip: HTMLElement): void;
  onReset(): void;
}

/** An upright edge that the pointer drags, the arrow keys move and a double click puts back. */
export function Grip(props: GripProps) {
  const { className, label, value, min, max, steps, onGrab, onDrop, onStep, onReset } = props;

  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    event.preventDefault();
    const grip = event.currentTarget;
    const onMove = onGrab(grip);
    grip.setPointerCapture(event.pointerId);
    grip.addEventListener("pointermove", onMove);
    const onEnd = () => {
      grip.removeEventListener("pointermove", onMove);
      onDrop?.();
    };
    grip.addEventListener("lostpointercapture", onEnd, { once: true });
  };
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== "ArrowLeft" && event.key !== "ArrowRight") return;
    event.preventDefault();
    onStep(steps[event.key], event.currentTarget);
  };

  return (
    <div
      className={className}
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={value}
      title="Drag to resize · double-click to reset"
      tabIndex={0}
      onPointerDown={onPointerDown}
      onKeyDown={onKeyDown}
      onDoubleClick={onReset}
    />
  );
}
