import { type FormEvent, useState } from "react";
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
      <span className="across name-edit">
        <h3 title={name}>{[lead, name].filter(Boolean).join(" ")}</h3>
        <button
          ref={comesBack}
          type="button"
          className="btn small quiet"
          aria-label={`Rename ${name}`}
          disabled={disabled}
          onClick={() => setText(name)}
        >
          Rename
        </button>
      </span>
    );
  }
  const next = text.trim();
  const fresh = next !== "" && next !== name;
  const isOff = !fresh || disabled;
  const submit = async (event: FormEvent) => {
    event.preventDefault();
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
    <form ref={withKeyboard} className="across name-edit" onSubmit={submit}>
      <input
        className="field"
        aria-label="Workflow name"
        maxLength={MAX_NAME}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== "Escape" || event.nativeEvent.isComposing) return;
          event.preventDefault();
          event.stopPropagation();
          setText(undefined);
        }}
      />
      <button type="submit" className="btn small primary" disabled={isOff}>
        Save
      </button>
      <button type="button" className="btn small" onClick={() => setText(undefined)}>
        Cancel
      </button>
    </form>
  );
}
