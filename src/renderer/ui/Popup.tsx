import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { focusedElement } from "./focus";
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

/** Moves the focus through the items of a menu or list with the arrow keys, Home and End. */
export function moveFocus(event: KeyboardEvent, items: string): void {
  const all = [...event.currentTarget.querySelectorAll<HTMLElement>(items)].filter(
    (item) => item.offsetParent !== null,
  );
  const at = all.indexOf(focusedElement() as HTMLElement);
  const step = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[event.key];
  const to =
    event.key === "Home" ? 0 : event.key === "End" ? all.length - 1 : step && (at + step + all.length) % all.length;
  if (to === undefined || !all.length) return;
  event.preventDefault();
  event.stopPropagation();
  all[at < 0 && step === -1 ? all.length - 1 : to]!.focus();
}

/** The same in a grid, which has an end on each side; whether the key was an arrow. */
export function moveInGrid(event: KeyboardEvent, grid: HTMLElement, items: string): boolean {
  const all = [...grid.querySelectorAll<HTMLElement>(items)];
  const at = all.indexOf(focusedElement() as HTMLElement);
  const columns = getComputedStyle(grid).gridTemplateColumns.split(" ").length;
  const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: columns, ArrowUp: -columns }[event.key];
  if (!step) return false;
  event.preventDefault();
  event.stopPropagation();
  all[at < 0 ? 0 : Math.max(0, Math.min(all.length - 1, at + step))]?.focus();
  return true;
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
  /** Small words at the line's end: a key, a state. */
  end?: string;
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
              {entry.end && <span className="end">{entry.end}</span>}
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
