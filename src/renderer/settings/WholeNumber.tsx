import { useState } from "react";
import { grouped } from "../../shared/amounts";
import { Labelled } from "../ui/Controls";

interface WholeNumberProps {
  label: string;
  note?: string;
  least?: number;
  most: number;
  value: number;
  onChange(value: number): void;
}

/** A field for a count. Only what is one is kept; the field shows what was typed. */
export function WholeNumber({ label, note, least = 0, most, value, onChange }: WholeNumberProps) {
  const [typed, setTyped] = useState(String(value));
  const isCount = (text: string) => /^\d+$/.test(text) && Number(text) >= least && Number(text) <= most;
  const range = least ? `from ${least} to` : "up to";
  return (
    <Labelled
      label={label}
      note={note}
      wrong={isCount(typed) ? undefined : `A whole number ${range} ${grouped(most)}.`}
    >
      <input
        className="field count-field"
        inputMode="numeric"
        value={typed}
        onChange={({ target }) => {
          setTyped(target.value);
          if (isCount(target.value)) onChange(Number(target.value));
        }}
      />
    </Labelled>
  );
}
