/*
 * Draws a labelled text field that reports a number only when the whole text is digits within the
 * bounds.
 */
import { grouped } from "../../shared/amounts";
import { Labelled } from "../ui/Controls";
import { useTyped } from "./useTyped";

interface WholeNumberProps {
  label: string;
  note?: string;
  least?: number;
  most: number;
  value: number;
  onChange(value: number): void;
}

/** A field for a count. What isn't one is said, and changes nothing. */
export function WholeNumber({ label, note, least = 0, most, value, onChange }: WholeNumberProps) {
  // The digits are tested first because Number("") is 0, which would pass when `least` is 0. "-1",
  // "1.5" and "1e3" fail there too.
  const isCount = (text: string) => /^\d+$/.test(text) && Number(text) >= least && Number(text) <= most;
  // A refused text is not saved, so leaving the field brings `value` back.
  const field = useTyped(String(value), (typed) => {
    if (isCount(typed)) onChange(Number(typed));
  });
  const range = least ? `from ${least} to` : "up to";
  return (
    <Labelled
      label={label}
      note={note}
      wrong={isCount(field.value.trim()) ? undefined : `A whole number ${range} ${grouped(most)}.`}
    >
      <input className="field count-field" inputMode="numeric" {...field} />
    </Labelled>
  );
}
