import { type ReactNode, useRef, useState } from "react";
import { openAndFocus } from "../ui/focus";
import { OutlineIcon } from "../ui/Icons";

interface FieldButtonProps {
  /** What the button says. */
  children: ReactNode;
  /** Names the field. */
  label: string;
  placeholder: string;
  /** What was typed, when it is more than blanks. */
  onEnter(text: string): void;
  /** One line follows another: after Enter the field is there for the next, and leaving it enters what stands in it. */
  many?: boolean;
  /** The button's look. */
  className?: string;
}

/** A button that turns into a field for one line. */
export function FieldButton(props: FieldButtonProps) {
  const { children, label, placeholder, onEnter, many, className = "filter" } = props;
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const leave = (text: string) => {
    setOpen(false);
    if (many && text.trim()) onEnter(text.trim());
  };

  if (!open)
    return (
      <button ref={button} type="button" className={className} onClick={() => setOpen(true)}>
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
      onBlur={(event) => leave(event.currentTarget.value)}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
        event.preventDefault();
        event.stopPropagation();
        const field = event.currentTarget;
        const text = event.key === "Enter" ? field.value.trim() : "";
        if (text) onEnter(text);
        if (text && many) field.value = "";
        else
          openAndFocus(
            () => setOpen(false),
            () => button.current,
          );
      }}
    />
  );
}
