import { useRef } from "react";
import { Labelled } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";

interface NoteFieldProps {
  label: string;
  rows: number;
  value: string;
  placeholder?: string;
  maxLength?: number;
  onChange(text: string): void;
  /** The words that open the field; without them it is open. */
  opener?: string;
  onOpen?(): void;
}

/** A few words of the person's. The field takes the keyboard only when they open it, not when its card comes again. */
export function NoteField({ label, opener, onOpen, onChange, ...field }: NoteFieldProps) {
  const box = useRef<HTMLDivElement>(null);
  const open = () => {
    onOpen?.();
    requestAnimationFrame(() => box.current?.querySelector("textarea")?.focus());
  };
  return (
    <div ref={box} className="note-field">
      {opener ? (
        <button type="button" className="filter" onClick={open}>
          <OutlineIcon name="plus" size={12} />
          {opener}
        </button>
      ) : (
        <Labelled label={label}>
          <textarea className="field" {...field} onChange={(event) => onChange(event.target.value)} />
        </Labelled>
      )}
    </div>
  );
}
