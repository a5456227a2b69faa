import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { moveFocus } from "./arrowKeys";
import { OutlineIcon } from "./Icons";
import type { IconName } from "./icons";
import { remember, withKeyboard } from "./keyboard";
import { useDismiss, useTabOut } from "./popups";

interface PopupProps {
  label: string;
  role?: "menu" | "dialog" | "listbox" | "group";
  /** "end" hangs it on the anchor's right edge, "above" opens it upwards. */
  className?: string;
  /** Esc, a press outside the anchor, or Tab that leads out of it: its owner takes it away. */
  onClose?(by: "press" | "esc" | "tab"): void;
  children: ReactNode;
}

/**
 * A panel in the page's top layer beside its anchor, the nearest element around it with the class "pop-anchor":
 * nothing cuts it off. Whoever had the keyboard before it came has it again when it goes.
 */
export function Popup({ label, role = "dialog", className = "", onClose, children }: PopupProps) {
  const panel = useRef<HTMLDivElement>(null);
  const anchor = useRef<Element>(null);
  // The content comes once the panel is open: nothing in a hidden one can take the keyboard.
  const [shown, setShown] = useState(false);
  useLayoutEffect(() => {
    const element = panel.current!;
    const giveBack = remember(element);
    anchor.current = element.closest(".pop-anchor");
    element.showPopover();
    setShown(true);
    return giveBack;
  }, []);
  useDismiss(anchor, onClose !== undefined, (by) => onClose!(by));
  useTabOut(anchor, onClose !== undefined, () => onClose!("tab"));
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: every role it takes has a name
    <div ref={panel} popover="manual" className={`pop ${className}`} role={role} aria-label={label}>
      {shown && children}
    </div>
  );
}

interface DropMenuProps {
  /** Names the button and its menu. */
  label: string;
  /** The menu's name, when it isn't the button's. */
  menuLabel?: string;
  /** What the hint at the button says. */
  hint?: string;
  /** What the button shows. */
  button: ReactNode;
  className?: string;
  /** Where the menu hangs, as for `Popup`. */
  place?: string;
  busy?: boolean;
  onOpen?(): void;
  /** Gets what closes the menu. */
  children(close: () => void): ReactNode;
}

/** A button with a menu of any content; the arrow keys go through its buttons. */
export function DropMenu(props: DropMenuProps) {
  const { label, menuLabel = label, hint = label, button, className = "", place, busy, onOpen, children } = props;
  const [open, setOpen] = useState(false);
  // What the entry does may open something else: its button has the keyboard again by then.
  const close = () => flushSync(() => setOpen(false));

  return (
    <span className="pop-anchor">
      <button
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
        <Popup label={menuLabel} role="menu" className={place} onClose={close}>
          <div ref={withKeyboard} onKeyDown={(event) => moveFocus(event, "button:enabled")}>
            {children(close)}
          </div>
        </Popup>
      )}
    </span>
  );
}

export interface MenuEntry {
  label: string;
  icon?: IconName;
  bad?: boolean;
  disabled?: boolean;
  onPick(): void;
}

interface MenuButtonProps extends Pick<DropMenuProps, "label" | "menuLabel" | "hint" | "className" | "place"> {
  /** What the button shows. */
  children: ReactNode;
  /** Entries, with a line where an entry is null. */
  entries: (MenuEntry | null)[];
}

/** A button with a menu of plain entries. */
export function MenuButton({ children, className = "btn", entries, ...rest }: MenuButtonProps) {
  return (
    <DropMenu {...rest} button={children} className={className}>
      {(close) =>
        entries.map((entry, i) =>
          entry ? (
            <button
              key={entry.label}
              type="button"
              role="menuitem"
              className={`menu-item ${entry.bad ? "bad" : ""}`}
              disabled={entry.disabled}
              onClick={() => {
                close();
                entry.onPick();
              }}
            >
              {entry.icon && <OutlineIcon name={entry.icon} size={14} />}
              {entry.label}
            </button>
          ) : (
            // biome-ignore lint/suspicious/noArrayIndexKey: a line has nothing but its place
            <hr key={i} className="menu-line" />
          ),
        )
      }
    </DropMenu>
  );
}
