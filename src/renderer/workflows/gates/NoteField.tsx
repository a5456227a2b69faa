import type { MouseEvent } from "react";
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

/** Gives the keyboard to the field that opens on the same card. */
export function toField({ currentTarget }: MouseEvent): void {
  const card = currentTarget.closest(".gate");
  requestAnimationFrame(() => card?.querySelector("textarea")?.focus());
}

/** A few words of the person's. The field takes the keyboard only when they open it, not when its card comes again. */
export function NoteField({ label, opener, onOpen, onChange, ...field }: NoteFieldProps) {
  return (
    <div className="note-field">
      {opener ? (
        <button
          type="button"
          className="filter"
          onClick={(event) => {
            onOpen?.();
            toField(event);
          }}
        >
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
