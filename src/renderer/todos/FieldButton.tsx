import { type ReactNode, useRef, useState } from "react";
import { OutlineIcon } from "../ui/Icons";

interface FieldButtonProps {
  /** What the button says. */
  children: ReactNode;
  /** Names the field. */
  label: string;
  placeholder: string;
  /** What was typed, when it is more than blanks. */
  onEnter(text: string): void;
  /** Leaving the field does the same as Enter. */
  onLeave?: "enter";
}

/** A button that turns into a field for one line. */
export function FieldButton({ children, label, placeholder, onEnter, onLeave }: FieldButtonProps) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const enter = (text: string) => {
    setOpen(false);
    if (text.trim()) onEnter(text.trim());
  };
  /** The next line is one key away. */
  const toButton = () => requestAnimationFrame(() => button.current?.focus());

  if (!open)
    return (
      <button ref={button} type="button" className="filter" onClick={() => setOpen(true)}>
        <OutlineIcon name="plus" size={12} />
        {children}
      </button>
    );
  return (
    <input
      className="field one-line"
      autoFocus
      aria-label={label}
      placeholder={placeholder}
      onBlur={(event) => (onLeave === "enter" ? enter(event.currentTarget.value) : setOpen(false))}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return;
        if (event.key === "Enter") enter(event.currentTarget.value);
        else if (event.key === "Escape") setOpen(false);
        else return;
        event.preventDefault();
        event.stopPropagation();
        toButton();
      }}
    />
  );
}
