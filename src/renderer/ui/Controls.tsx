// The small controls: each draws one plain element, so that a form reads like its fields.
import type { InputHTMLAttributes, KeyboardEvent, ReactNode } from "react";
import { moveFocus } from "./Popup";
import { showKey } from "./shortcuts";

interface LabelledProps {
  label: string;
  note?: ReactNode;
  /** What is wrong with the value. */
  wrong?: string;
  className?: string;
  /** One field; give it the class "field". */
  children: ReactNode;
}

/** A field with its name above, and a note or what is wrong below. */
export function Labelled({ label, note, wrong, className = "", children }: LabelledProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the field is its child
    <label className={`labelled ${className}`}>
      <span className="name">{label}</span>
      {children}
      {wrong ? (
        <span className="wrong" role="alert">
          {wrong}
        </span>
      ) : (
        note && <span className="note">{note}</span>
      )}
    </label>
  );
}

interface CheckProps extends Omit<InputHTMLAttributes<HTMLInputElement>, "onChange"> {
  label: ReactNode;
  note?: ReactNode;
  onChange(on: boolean): void;
}

/** A checkbox, or with `type="radio"` one of several. */
export function Check({ label, note, onChange, type = "checkbox", ...rest }: CheckProps) {
  return (
    <label className="check">
      <input type={type} onChange={(event) => onChange(event.target.checked)} {...rest} />
      <span>
        {label}
        {note && <span className="note">{note}</span>}
      </span>
    </label>
  );
}

export interface Choice<T> {
  value: T;
  label: ReactNode;
  hint?: string;
}

interface SegmentsProps<T> {
  label: string;
  value: T;
  choices: readonly Choice<NoInfer<T>>[];
  onChange(value: T): void;
}

/** One choice of a few, all in sight; the arrow keys choose. */
export function Segments<T extends string>({ label, value, choices, onChange }: SegmentsProps<T>) {
  return (
    <div
      className="seg"
      role="radiogroup"
      aria-label={label}
      onKeyDown={(event: KeyboardEvent) => {
        const before = document.activeElement;
        moveFocus(event, "button");
        if (document.activeElement !== before) (document.activeElement as HTMLElement).click();
      }}
    >
      {choices.map((choice) => (
        <button
          key={choice.value}
          type="button"
          role="radio"
          aria-checked={choice.value === value}
          tabIndex={choice.value === value ? 0 : -1}
          data-hint={choice.hint}
          onClick={() => onChange(choice.value)}
        >
          {choice.label}
        </button>
      ))}
    </div>
  );
}

/** A key combination as key caps, "Mod+K" as the person's keyboard names it. */
export function Keys({ combo }: { combo: string }) {
  return <kbd>{showKey(combo)}</kbd>;
}

export const Spinner = ({ label }: { label: string }) => <span className="spinner" role="status" aria-label={label} />;
