import type { Ref } from "react";
import { ICONS, type IconName } from "./icons";

export function OutlineIcon({ name, size = 16 }: { name: IconName; size?: number }) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={2}
      strokeLinecap="square"
      strokeLinejoin="miter"
      aria-hidden="true"
    >
      <path d={ICONS[name]} />
    </svg>
  );
}

/** At a head that folds, whether it is open; at a button, that a menu opens. */
export const Caret = ({ open = true, className = "" }: { open?: boolean; className?: string }) => (
  <span className={`caret ${open ? "" : "folded"} ${className}`} aria-hidden="true">
    <OutlineIcon name="chevron" size={12} />
  </span>
);

export interface IconButtonProps {
  icon: IconName;
  /** The accessible name; a count that the badge shows is part of it. */
  label: string;
  ref?: Ref<HTMLButtonElement>;
  /** What the button does, where its name doesn't say it. */
  tip?: string;
  onClick(): void;
  disabled?: boolean;
  pressed?: boolean;
  expanded?: boolean;
  /** It opens a dialog. */
  haspopup?: boolean;
  badge?: number | string;
  /** The badge only tells: nothing waits for the person. */
  calm?: boolean;
  alert?: boolean;
  dim?: boolean;
  className?: string;
}

export function IconButton(props: IconButtonProps) {
  const { icon, label, tip = label, badge, calm, alert, dim, className = "" } = props;
  return (
    <button
      ref={props.ref}
      type="button"
      className={`icon-btn ${dim ? "dimmed" : ""} ${className}`}
      aria-label={label}
      aria-pressed={props.pressed}
      aria-expanded={props.expanded}
      aria-haspopup={props.haspopup ? "dialog" : undefined}
      data-hint={tip === label ? label : `${label} · ${tip}`}
      disabled={props.disabled}
      onClick={props.onClick}
    >
      <OutlineIcon name={icon} />
      {badge !== undefined && (
        <span className={calm ? "count plain" : "count"} aria-hidden="true">
          {badge}
        </span>
      )}
      {alert && <span className="alert" aria-hidden="true" />}
    </button>
  );
}

interface FullscreenProps {
  /** The top bars are hidden now. */
  hidden: boolean;
  onToggle(): void;
  keys: string;
}

export function FullscreenButton({ hidden, onToggle, keys }: FullscreenProps) {
  return (
    <IconButton
      icon={hidden ? "shrink" : "expand"}
      label={hidden ? "Exit full screen" : "Full screen"}
      tip={
        hidden ? `Show the top bars again (${keys})` : `Hide the top bars; point at the top edge to see them (${keys})`
      }
      pressed={hidden}
      onClick={onToggle}
    />
  );
}
