import { type KeyboardEvent, useState } from "react";
import { Button, Field } from "../ui/Controls";
import { comesBack, withKeyboard } from "../ui/keyboard";
import { toast } from "../ui/toasts";

/** A button that becomes a field for the name under which the form's settings are kept. */
export function SaveRole({ onSave }: { onSave(title: string): Promise<void> }) {
  const [title, setTitle] = useState<string>();
  if (title === undefined)
    return (
      <button
        ref={comesBack}
        type="button"
        className="btn quiet"
        title="Keep these settings as a role you can pick again"
        onClick={() => setTitle("")}
      >
        Save as role…
      </button>
    );
  const save = () => {
    if (title.trim()) onSave(title).then(() => setTitle(undefined), toast);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (!/^(?:Enter|Escape)$/.test(event.key)) return;
    // The form's own Enter would hire, and its Esc throw away what is filled in.
    event.preventDefault();
    if (event.key === "Enter") return save();
    setTitle(undefined);
  };
  return (
    <span ref={withKeyboard} className="beside gap-s save-role">
      <Field
        aria-label="Role name"
        placeholder="Role name"
        maxLength={40}
        value={title}
        onChange={setTitle}
        onKeyDown={onKeyDown}
      />
      <Button disabled={!title.trim()} onClick={save}>
        Save
      </Button>
    </span>
  );
}
