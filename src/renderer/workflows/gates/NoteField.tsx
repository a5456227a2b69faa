import type { MouseEvent } from "react";
import { Labelled } from "../../ui/Controls";
import { openAndFocus } from "../../ui/focus";
import { OutlineIcon } from "../../ui/Icons";

interface NoteFieldProps {
  label: string;
  rows: number;
  value: string;
  placeholder?: string;
  maxLength?: number;
  onChange(text: string): void;
}

/** Opens a field on the card of the button that was pressed, and gives it the keyboard. */
export function toField({ currentTarget }: MouseEvent, open: () => void): void {
  const card = currentTarget.closest(".gate");
  openAndFocus(open, () => card?.querySelector("textarea"));
}

/** A few words of the person's. The field takes the keyboard only when they open it, not when its card comes again. */
export const NoteField = ({ label, onChange, ...field }: NoteFieldProps) => (
  <div className="note-field">
    <Labelled label={label}>
      <textarea className="field" {...field} onChange={(event) => onChange(event.target.value)} />
    </Labelled>
  </div>
);

/** Opens such a field; it stands beside the card's answers, and is none of them. */
export const NoteOpener = ({ words, onOpen }: { words: string; onOpen(): void }) => (
  <button type="button" className="filter note-opener" onClick={(event) => toField(event, onOpen)}>
    <OutlineIcon name="plus" size={12} />
    {words}
  </button>
);
