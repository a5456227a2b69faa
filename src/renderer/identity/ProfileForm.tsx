/*
 * Edits a copy of one identity profile and gives the whole copy to `onSave` on submit, or calls
 * `onCancel` on Escape or the Cancel button. The inputs and the check for completeness both run
 * from one table, and the known logins are offered as suggestions.
 */
import { type FormEvent, useId, useRef, useState } from "react";
import type { GhLogin, IdentityProfile } from "../../shared/projects";
import { Button, Field, Labelled } from "../ui/Controls";
import { withKeyboard } from "../ui/keyboard";
import { useEsc } from "../ui/popups";

interface ProfileFormProps {
  profile: IdentityProfile;
  logins: readonly GhLogin[];
  onSave(profile: IdentityProfile): void;
  onCancel(): void;
}

/**
 * The order here is the order on screen. `id` is excluded by type, so it travels through the form
 * unchanged and the caller can match the result to its profile.
 */
const FIELDS: [field: Exclude<keyof IdentityProfile, "id">, label: string, longest: number, example: string][] = [
  ["name", "Profile", 60, "Work"],
  ["login", "GitHub login", 60, "kim-at-work"],
  ["gitName", "Name on commits", 80, "Kim Winter"],
  ["gitEmail", "Email on commits", 120, "kim@example.com"],
];

export function ProfileForm({ profile, logins, onSave, onCancel }: ProfileFormProps) {
  const [fields, setFields] = useState(profile);
  // Links the login input to its `datalist`; a generated id cannot clash with another element's.
  // Logins outside the list can still be typed.
  const known = useId();
  const form = useRef<HTMLFormElement>(null);
  useEsc(form, onCancel);
  // Spaces alone count as empty. While this is false the submit button is disabled, which also
  // keeps Enter from submitting.
  const whole = FIELDS.every(([field]) => fields[field].trim()) && fields.gitEmail.includes("@");
  const onSubmit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    onSave(fields);
  };
  return (
    <form ref={form} className="halves profile-form" aria-label="Identity profile" onSubmit={onSubmit}>
      {FIELDS.map(([field, label, longest, example]) => (
        <Labelled key={field} label={label}>
          <Field
            ref={field === "name" ? withKeyboard : undefined}
            placeholder={example}
            maxLength={longest}
            autoComplete="off"
            spellCheck={false}
            list={field === "login" ? known : undefined}
            value={fields[field]}
            onChange={(text) => setFields({ ...fields, [field]: text })}
          />
        </Labelled>
      ))}
      <datalist id={known}>
        {logins.map(({ login }) => (
          <option key={login} value={login} />
        ))}
      </datalist>
      <div className="choices">
        <button type="submit" className="btn primary" disabled={!whole}>
          Save profile
        </button>
        <Button onClick={onCancel}>Cancel</Button>
      </div>
    </form>
  );
}
