import type { MouseEvent } from "react";
import { counted } from "../../../shared/words";
import { Labelled, TextField, Wrong } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import { openAndFocus } from "../../ui/keyboard";

interface NoteFieldProps {
  label: string;
  rows: number;
  value: string;
  placeholder?: string;
  /** The most that the agent is told of it. */
  max: number;
  onChange(text: string): void;
}

/** Opens a field on the card of the button that was pressed, and gives it the keyboard. */
export function toField({ currentTarget }: MouseEvent, open: () => void): void {
  const card = currentTarget.closest(".gate");
  openAndFocus(open, () => card?.querySelector("textarea"));
}

export const isTooLong = (text: string, max: number): boolean => text.trim().length > max;

/** Says so under its field: cut short without a word, its end would be lost. */
export const TooLong = ({ text, max }: { text: string; max: number }) =>
  isTooLong(text, max) && (
    <Wrong>{`Too long by ${counted(text.trim().length - max, "character")}: shorten it, then it can be sent.`}</Wrong>
  );

/** A few words of the person's. The field takes the keyboard only when they open it, not when its card comes again. */
export const NoteField = ({ label, max, ...field }: NoteFieldProps) => (
  <div className="note-field">
    <Labelled label={label}>
      <TextField {...field} />
    </Labelled>
    <TooLong text={field.value} max={max} />
  </div>
);

/** Opens such a field; it stands beside the card's answers, and is none of them. */
export const NoteOpener = ({ words, onOpen }: { words: string; onOpen(): void }) => (
  <button type="button" className="filter note-opener" onClick={(event) => toField(event, onOpen)}>
    <OutlineIcon name="plus" size={12} />
    {words}
  </button>
);
