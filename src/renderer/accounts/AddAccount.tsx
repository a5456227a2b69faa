import { type FormEvent, useState } from "react";
import { errText } from "../../bridge/errors";
import { Wrong } from "../ui/Controls";

/** Fails with the refusal, which stands under the field. */
export function AddAccount({ onAdd }: { onAdd(name: string): Promise<void> }) {
  const [name, setName] = useState("");
  const [error, setError] = useState("");
  const [busy, setBusy] = useState(false);
  const add = async (event: FormEvent) => {
    event.preventDefault();
    setBusy(true);
    await onAdd(name).then(
      () => setName(""),
      (failure) => setError(errText(failure)),
    );
    setBusy(false);
  };
  return (
    <form className="add-account" onSubmit={add}>
      <input
        className="field"
        aria-label="Name of the new account"
        placeholder="Another account, e.g. Work"
        maxLength={40}
        value={name}
        onChange={({ target }) => {
          setName(target.value);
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
