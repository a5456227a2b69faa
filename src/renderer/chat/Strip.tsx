import { type ReactNode, useRef } from "react";
import { takeBackKeyboard, useDismiss, useTabOut } from "../ui/popups";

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
  const wrap = useRef<HTMLDivElement>(null);
  const close = () => {
    takeBackKeyboard(wrap.current);
    onOpen(false);
  };
  useDismiss(wrap, open, close);
  useTabOut(wrap, open, close);
  return (
    <div className="procs pop-anchor" ref={wrap}>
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
