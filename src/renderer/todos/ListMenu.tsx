import { type ReactNode, useState } from "react";
import { moveFocus } from "../ui/arrowKeys";
import { MenuItem } from "../ui/Controls";
import { comesBack, withKeyboard } from "../ui/keyboard";
import { Popup } from "../ui/Popup";

interface ListMenuProps {
  /** Names the button. */
  label: string;
  /** Names the menu. */
  menu: string;
  /** Names the field for a new list. */
  field: string;
  /** What the button shows. */
  children: ReactNode;
  className?: string;
  /** Where the menu hangs, as for `Popup`. */
  place?: string;
  lists: readonly string[];
  /** The list that is chosen now. */
  current?: string;
  onPick(list: string): void;
}

/** A button with a menu of the board's lists; a new one is named right there. */
export function ListMenu(props: ListMenuProps) {
  const { label, menu, field, children, className = "btn", place, lists, current, onPick } = props;
  const [open, setOpen] = useState(false);
  const [naming, setNaming] = useState(false);
  const close = () => {
    setNaming(false);
    setOpen(false);
  };
  const pick = (list: string) => {
    close();
    onPick(list);
  };
  return (
    <span className="pop-anchor">
      <button
        type="button"
        className={className}
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => (open ? close() : setOpen(true))}
      >
        {children}
      </button>
      {open && (
        // The field has its own way out.
        <Popup label={menu} role="menu" className={place} onClose={naming ? undefined : close}>
          <div ref={withKeyboard} onKeyDown={(event) => moveFocus(event, "button")}>
            {lists.map((list) => (
              <MenuItem key={list} aria-current={list === current} onClick={() => pick(list)}>
                {list}
              </MenuItem>
            ))}
            <hr className="menu-line" />
            {naming ? (
              <input
                className="field"
                ref={withKeyboard}
                placeholder="List name"
                aria-label={field}
                onBlur={close}
                onKeyDown={(event) => {
                  event.stopPropagation();
                  const name = event.currentTarget.value.trim();
                  if (event.key === "Enter" && name) pick(name);
                  if (event.key !== "Escape") return;
                  event.preventDefault();
                  setNaming(false);
                }}
              />
            ) : (
              <MenuItem ref={comesBack} onClick={() => setNaming(true)}>
                New list…
              </MenuItem>
            )}
          </div>
        </Popup>
      )}
    </span>
  );
}
