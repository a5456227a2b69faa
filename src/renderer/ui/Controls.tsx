// The small controls: each draws one plain element, so that a form reads like its fields.

import type { ComponentProps, InputHTMLAttributes, KeyboardEvent, ReactNode, Ref } from "react";
import { moveFocus } from "./arrowKeys";
import { focusedElement } from "./focus";
import { OutlineIcon } from "./Icons";
import { showKey } from "./shortcuts";

const button = (look: string, role?: string) => (props: ComponentProps<"button">) => (
  <button type="button" role={role} className={look} {...props} />
);

export const Button = button("btn");
export const SmallButton = button("btn small");
export const QuietButton = button("btn small quiet");
export const LinkButton = button("btn link");
/** What most people want to press here. */
export const MainButton = button("btn primary");
export const SmallMainButton = button("btn small primary");
/** For what takes something away. */
export const DangerButton = button("btn danger");
export const SmallDangerButton = button("btn small danger");
/** A line of a menu. */
export const MenuItem = button("menu-item", "menuitem");

/** What went wrong, said as soon as it shows; nothing as long as there is nothing to say. */
export const Wrong = ({ className = "", children }: { className?: string; children: ReactNode }) =>
  children ? (
    <p className={`wrong ${className}`.trim()} role="alert">
      {children}
    </p>
  ) : null;

type Typed<Tag extends "input" | "textarea"> = Omit<ComponentProps<Tag>, "onChange"> & { onChange(text: string): void };

/** A field for one line. */
export const Field = ({ className = "", onChange, ...rest }: Typed<"input">) => (
  <input className={`field ${className}`.trim()} onChange={({ target }) => onChange(target.value)} {...rest} />
);

/** A field for several lines. */
export const TextField = ({ className = "", onChange, ...rest }: Typed<"textarea">) => (
  <textarea className={`field ${className}`.trim()} onChange={({ target }) => onChange(target.value)} {...rest} />
);

interface LabelledProps {
  label: ReactNode;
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
        {note && <span className="own-line note">{note}</span>}
      </span>
    </label>
  );
}

interface SwitchProps {
  label: string;
  on: boolean;
  onChange(on: boolean): void;
  disabled?: boolean;
}

/** Turns something on and off at once; where a form is sent, it takes a `Check`. */
export function Switch({ label, on, onChange, disabled }: SwitchProps) {
  return (
    <input
      type="checkbox"
      role="switch"
      className="switch"
      aria-label={label}
      aria-checked={on}
      checked={on}
      disabled={disabled}
      onChange={(event) => onChange(event.target.checked)}
    />
  );
}

export interface Choice<T> {
  value: T;
  label: ReactNode;
  /** The accessible name, when it isn't the label. */
  name?: string;
  hint?: string;
}

interface SegmentsProps<T> {
  className?: string;
  label: string;
  value: T;
  choices: readonly Choice<NoInfer<T>>[];
  onChange(value: T): void;
}

/** One choice of a few, all in sight; the arrow keys choose. */
export function Segments<T extends string>({ className = "", label, value, choices, onChange }: SegmentsProps<T>) {
  // Before anything is chosen the keyboard comes in at the first.
  const entry = choices.find((choice) => choice.value === value) ?? choices[0];
  return (
    <div
      className={`seg ${className}`}
      role="radiogroup"
      aria-label={label}
      onKeyDown={(event: KeyboardEvent) => {
        const before = focusedElement();
        moveFocus(event, "button");
        if (focusedElement() !== before) (focusedElement() as HTMLElement).click();
      }}
    >
      {choices.map((choice) => (
        <button
          key={choice.value}
          type="button"
          role="radio"
          aria-checked={choice.value === value}
          aria-label={choice.name}
          tabIndex={choice === entry ? 0 : -1}
          data-hint={choice.hint}
          onClick={() => onChange(choice.value)}
        >
          {choice.label}
        </button>
      ))}
    </div>
  );
}

interface ChipsProps {
  label: string;
  /** The chip for no choice. */
  all: string;
  value: string | undefined;
  /** Each stands once, in the order in which it comes first. */
  choices: readonly string[];
  onChange(value: string | undefined): void;
}

/** Narrows a list to one of many; a second press takes that back. */
export function Chips({ label, all, value, choices, onChange }: ChipsProps) {
  const chip = (name: string, choice: string | undefined) => (
    <button
      key={name}
      type="button"
      className="btn small quiet sinks"
      aria-pressed={choice === value}
      onClick={() => onChange(choice === value ? undefined : choice)}
    >
      {name}
    </button>
  );
  return (
    <div className="wraps filter-chips" role="group" aria-label={label}>
      {chip(all, undefined)}
      {[...new Set(choices)].map((choice) => chip(choice, choice))}
    </div>
  );
}

interface SelectProps<T> {
  /** Where no `Labelled` around it has the name. */
  label?: string;
  value: T;
  choices: readonly { value: NoInfer<T>; label: string; disabled?: boolean }[];
  onChange(value: T): void;
}

/** One choice of many. */
export const Select = <T extends string>({ label, value, choices, onChange }: SelectProps<T>) => (
  <select className="field" aria-label={label} value={value} onChange={({ target }) => onChange(target.value as T)}>
    {choices.map((choice) => (
      <option key={choice.value} value={choice.value} disabled={choice.disabled}>
        {choice.label}
      </option>
    ))}
  </select>
);

interface TabsProps<T> extends SegmentsProps<T> {
  /** The arrow keys choose at once: for tabs whose views are there already. */
  eager?: boolean;
}

/** A row of tabs. What they switch is the owner's; the arrow keys go from one to the next. */
export function Tabs<T extends string>({ label, value, choices, onChange, eager }: TabsProps<T>) {
  return (
    <div
      className="tabs"
      role="tablist"
      aria-label={label}
      onKeyDown={(event) => moveFocus(event, "[role=tab]")}
      onFocus={(event) => eager && event.target.click()}
    >
      {choices.map((choice) => (
        <button
          key={choice.value}
          type="button"
          role="tab"
          className="tab"
          aria-selected={choice.value === value}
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

interface SearchProps {
  label: string;
  placeholder?: string;
  value: string;
  ref?: Ref<HTMLInputElement>;
  onChange(text: string): void;
}

/** A field to search in. Esc empties it first. */
export function SearchField({ ref, label, placeholder = `${label}…`, value, onChange }: SearchProps) {
  return (
    <span className="search">
      <OutlineIcon name="search" size={14} />
      <Field
        ref={ref}
        type="search"
        aria-label={label}
        placeholder={placeholder}
        value={value}
        onChange={onChange}
        onKeyDown={(event) => {
          if (event.key !== "Escape" || !value) return;
          event.preventDefault();
          onChange("");
        }}
      />
    </span>
  );
}

/** A key combination as key caps, "Mod+K" as the person's keyboard names it. */
export function Keys({ combo }: { combo: string }) {
  return <kbd>{showKey(combo)}</kbd>;
}

export const Spinner = ({ label }: { label: string }) => <span className="spinner" role="status" aria-label={label} />;
