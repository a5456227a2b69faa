/*
 * Shows a name as a heading with a button that swaps it for a one-field form, then hands the
 * trimmed result to the caller's async save. A single piece of state drives it: `text` is
 * undefined while the name is only shown and holds the typed string while it is edited. The form
 * closes when the save resolves and stays open, with its text, when it rejects.
 */
import { type FormEvent, useState } from "react";
import { Field, QuietButton, SmallButton } from "../../ui/Controls";
import { comesBack, withKeyboard } from "../../ui/keyboard";

const MAX_NAME = 60;

interface NameEditProps {
  name: string;
  /** Stands before it. */
  lead?: string;
  /** Fails when the name isn't taken: then it stays to be mended. */
  onSave(name: string): Promise<unknown>;
  disabled?: boolean;
}

/** A name with a way to write another. With another `key`, what was typed is dropped. */
export function NameEdit({ name, lead, onSave, disabled }: NameEditProps) {
  const [text, setText] = useState<string>();
  if (text === undefined) {
    return (
      <span className="shrinks across name-edit">
        <h3 className="breaks" title={name}>
          {[lead, name].filter(Boolean).join(" ")}
        </h3>
        <QuietButton ref={comesBack} aria-label={`Rename ${name}`} disabled={disabled} onClick={() => setText(name)}>
          Rename
        </QuietButton>
      </span>
    );
  }
  // With the name "Build", typing " Build " trims to the same word, so nothing is fresh and Save
  // is off. A blank field counts the same.
  const next = text.trim();
  const fresh = next !== "" && next !== name;
  const isOff = !fresh || disabled;
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // A name that isn't fresh closes the form without calling onSave. Otherwise both outcomes
    // become a boolean, so a rejection ends here.
    if (
      !fresh ||
      (await onSave(next).then(
        () => true,
        () => false,
      ))
    ) {
      setText(undefined);
    }
  };
  return (
    <form ref={withKeyboard} className="shrinks across name-edit" onSubmit={submit}>
      <Field
        aria-label="Workflow name"
        maxLength={MAX_NAME}
        value={text}
        onChange={setText}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          event.preventDefault();
          // Handlers of components further up don't see this Escape, so it cancels the renaming
          // alone.
          event.stopPropagation();
          setText(undefined);
        }}
      />
      <button type="submit" className="btn small primary" disabled={isOff}>
        Save
      </button>
      <SmallButton onClick={() => setText(undefined)}>Cancel</SmallButton>
    </form>
  );
}
