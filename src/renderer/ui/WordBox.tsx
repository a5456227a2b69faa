import { type KeyboardEvent, useId, useState } from "react";
import { Field } from "./Controls";
import { withKeyboard } from "./keyboard";
import { toast } from "./toasts";

interface WordBoxProps {
  label: string;
  value: string;
  longest: number;
  placeholder?: string;
  /** Words to choose from. */
  known?: string[];
  /** Fails with the refusal: the box stays, with what was typed. */
  onEnter(text: string): Promise<void>;
  /** By Enter or Esc, or since the keyboard went elsewhere. */
  onClose(byKey: boolean): void;
}

/** A small box in place of a word. */
export function WordBox({ label, value, longest, placeholder, known = [], onEnter, onClose }: WordBoxProps) {
  const [text, setText] = useState(value);
  const list = useId();
  const leave = () => onClose(true);
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Escape") {
      event.stopPropagation();
      leave();
    } else if (event.key === "Enter") onEnter(text).then(leave, toast);
  };
  return (
    <>
      <Field
        ref={withKeyboard}
        className="word-box"
        aria-label={label}
        maxLength={longest}
        placeholder={placeholder}
        list={known.length ? list : undefined}
        value={text}
        onFocus={(event) => event.target.select()}
        onChange={setText}
        onKeyDown={onKeyDown}
        onBlur={() => onClose(false)}
      />
      {known.length > 0 && (
        <datalist id={list}>
          {known.map((word) => (
            <option key={word} value={word} />
          ))}
        </datalist>
      )}
    </>
  );
}
