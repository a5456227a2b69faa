import type { ReactNode } from "react";

interface StripProps {
  label: string;
  /** Something that goes on by itself, or an agent's own work. */
  works?: boolean;
  /** Stands behind the label. */
  children?: ReactNode;
  open: boolean;
  onOpen(open: boolean): void;
  /** What it opens: a `Popup`. */
  popup(): ReactNode;
}

/** A line above the message box on what goes on, which opens to tell more. */
export function Strip({ label, works, children, open, onOpen, popup }: StripProps) {
  return (
    <div className="procs pop-anchor">
      <button
        type="button"
        className="lifts procs-btn"
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => onOpen(!open)}
      >
        <span className={`dot procs-dot ${works ? "works" : ""}`} />
        {label}
        {children}
      </button>
      {open && popup()}
    </div>
  );
}
