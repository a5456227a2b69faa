/*
 * A form with one field that hands the name of a new account to onAdd. A refusal stands under the
 * field until the next change of the text.
 */
import { type FormEvent, useState } from "react";
import { Field, Wrong } from "../ui/Controls";
import { useAttempt } from "../ui/useAttempt";
import { sinceSent } from "../ui/writing";

/** Fails with the refusal, which stands under the field. */
export function AddAccount({ onAdd }: { onAdd(name: string): Promise<void> }) {
  const [name, setName] = useState("");
  const { busy, error, setError, attempt } = useAttempt();
  const add = (event: FormEvent) => {
    event.preventDefault();
    void attempt(async () => {
      await onAdd(name);
      // Reached only when onAdd succeeded, so a refused name stays for correction. The field can
      // be edited meanwhile, hence both texts, the present and the sent one.
      setName((now) => sinceSent(now, name));
    });
  };
  return (
    <form className="add-account" onSubmit={add}>
      <Field
        aria-label="Name of the new account"
        placeholder="Another account, e.g. Work"
        maxLength={40}
        value={name}
        onChange={(text) => {
          setName(text);
          setError("");
        }}
      />
      <button type="submit" className="btn" disabled={busy || !name.trim()}>
        Add account
      </button>
      <Wrong>{error}</Wrong>
    </form>
  );
}
