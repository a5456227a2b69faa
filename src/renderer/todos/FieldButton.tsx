import { type ReactNode, useLayoutEffect, useState } from "react";
import { OutlineIcon } from "../ui/Icons";
import { comesBack, takeKeys, withKeyboard } from "../ui/keyboard";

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
  /** Opens it without a click, each time another one comes. What was typed for that id meanwhile stands in the field. */
  opens?: { id: string };
  /** The button's look. */
  className?: string;
}

/** A button that turns into a field for one line. */
export function FieldButton(props: FieldButtonProps) {
  const { children, label, placeholder, onEnter, many, opens, className = "filter" } = props;
  /** What stands in the field as it opens; absent while it is a button. */
  const [begun, setBegun] = useState<string>();
  const leave = (text: string) => {
    setBegun(undefined);
    if (many && text.trim()) onEnter(text.trim());
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: it opens once for each
  useLayoutEffect(() => {
    const typed = opens && takeKeys(opens.id);
    const lines = typed?.text.split("\n") ?? [];
    const last = lines.pop() ?? "";
    for (const line of lines) if (line.trim()) onEnter(line.trim());
    // Who has gone on to something else stays there.
    if (!typed?.here) return last.trim() ? onEnter(last.trim()) : undefined;
    setBegun(last);
  }, [opens]);

  if (begun === undefined)
    return (
      <button ref={comesBack} type="button" className={className} onClick={() => setBegun("")}>
        <OutlineIcon name="plus" size={12} />
        {children}
      </button>
    );
  return (
    <input
      ref={withKeyboard}
      className="field one-line"
      aria-label={label}
      placeholder={placeholder}
      defaultValue={begun}
      onBlur={(event) => leave(event.currentTarget.value)}
      onKeyDown={(event) => {
        if (event.key !== "Enter" && event.key !== "Escape") return;
        event.preventDefault();
        event.stopPropagation();
        const field = event.currentTarget;
        const text = event.key === "Enter" ? field.value.trim() : "";
        if (text) onEnter(text);
        // What it made may have the keyboard already.
        if (document.activeElement !== field) return;
        if (text && many) field.value = "";
        else setBegun(undefined);
      }}
    />
  );
}
