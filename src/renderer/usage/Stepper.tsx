import type { ReactNode } from "react";
import { IconButton } from "../ui/Icons";

interface StepperProps {
  earlier: string;
  later: string;
  /** Absent where there is none. */
  onEarlier?(): void;
  onLater?(): void;
  /** The one that shows. */
  children: ReactNode;
}

/** Goes from one stretch of time to the next. */
export const Stepper = ({ earlier, later, onEarlier, onLater, children }: StepperProps) => (
  <span className="across stepper">
    <IconButton
      icon="chevron"
      className="small to-left"
      label={earlier}
      disabled={!onEarlier}
      onClick={() => onEarlier?.()}
    />
    <strong aria-live="polite">{children}</strong>
    <IconButton
      icon="chevron"
      className="small to-right"
      label={later}
      disabled={!onLater}
      onClick={() => onLater?.()}
    />
  </span>
);
