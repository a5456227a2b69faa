import type { KeyboardEvent, PointerEvent } from "react";

interface GripProps {
  /** Says where it stands. */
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

/** Calls `onMove` wherever the pointer that was pressed there goes, until it is let go. */
export function followPointer(
  event: PointerEvent<HTMLElement>,
  onMove: (at: globalThis.PointerEvent) => void,
  onEnd?: () => void,
): void {
  event.preventDefault();
  const grip = event.currentTarget;
  grip.setPointerCapture(event.pointerId);
  grip.addEventListener("pointermove", onMove);
  const end = () => {
    grip.removeEventListener("pointermove", onMove);
    onEnd?.();
  };
  grip.addEventListener("lostpointercapture", end, { once: true });
}

/** An upright edge that the pointer drags, the arrow keys move and a double click puts back. */
export function Grip(props: GripProps) {
  const { className, label, value, min, max, steps, onGrab, onDrop, onStep, onReset } = props;

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== "ArrowLeft" && event.key !== "ArrowRight") return;
    event.preventDefault();
    onStep(steps[event.key], event.currentTarget);
  };

  return (
    <div
      className={`grip ${className}`}
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={value}
      title="Drag to resize · double-click to reset"
      tabIndex={0}
      onPointerDown={(event) => followPointer(event, onGrab(event.currentTarget), onDrop)}
      onKeyDown={onKeyDown}
      onDoubleClick={onReset}
    />
  );
}
