import { type ReactNode, useEffect, useRef, useState } from "react";
import { moveFocus, Popup } from "../ui/Popup";
import { useDismiss } from "../ui/popups";

interface DropMenuProps {
  /** Names the button and its menu. */
  label: string;
  /** What the hint at the button says. */
  hint: string;
  /** What the button shows. */
  button: ReactNode;
  className?: string;
  /** Where the menu hangs, as for `Popup`. */
  place: string;
  busy?: boolean;
  onOpen?(): void;
  /** Gets what closes the menu. */
  children(close: () => void): ReactNode;
}

/** A button with a menu of any content; the arrow keys go through its buttons. */
export function DropMenu(props: DropMenuProps) {
  const { label, hint, button, className = "", place, busy, onOpen, children } = props;
  const [open, setOpen] = useState(false);
  const wrap = useRef<HTMLSpanElement>(null);
  const opener = useRef<HTMLButtonElement>(null);
  const close = () => {
    setOpen(false);
    opener.current?.focus();
  };
  useDismiss(wrap, open, () => setOpen(false));
  const menu = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (open) menu.current!.querySelector<HTMLElement>("button:enabled")?.focus();
  }, [open]);

  return (
    <span className="pop-anchor" ref={wrap}>
      <button
        ref={opener}
        type="button"
        className={className}
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        aria-busy={busy}
        data-hint={hint}
        onClick={() => {
          if (!open) onOpen?.();
          setOpen(!open);
        }}
      >
        {button}
      </button>
      {open && (
        <Popup label={label} role="menu" className={`drop ${place}`}>
          <div ref={menu} onKeyDown={(event) => moveFocus(event, "button:enabled")}>
            {children(close)}
          </div>
        </Popup>
      )}
    </span>
  );
}
