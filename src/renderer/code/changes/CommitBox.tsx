import { type KeyboardEvent, useState } from "react";

interface CommitBoxProps {
  label: string;
  primary?: boolean;
  disabled?: boolean;
  hint?: string;
  /** Whether the commit was made: only then the message goes. */
  onCommit(message: string): Promise<boolean>;
}

/** A message and the button that commits with it. */
export function CommitBox({ label, primary, disabled, hint, onCommit }: CommitBoxProps) {
  const [message, setMessage] = useState("");
  const [busy, setBusy] = useState(false);
  const off = disabled || busy || !message.trim();

  const submit = async () => {
    if (off) return;
    setBusy(true);
    // What was typed meanwhile is the next message.
    if (await onCommit(message)) setMessage((now) => (now === message ? "" : now));
    setBusy(false);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    void submit();
  };

  return (
    <form
      className="commit-box"
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      <textarea
        className="field"
        rows={1}
        placeholder="Message…"
        aria-label="Commit message"
        title="Enter commits, Shift+Enter starts a new line"
        value={message}
        onChange={(event) => setMessage(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <button type="submit" className={`btn ${primary ? "primary" : ""}`} disabled={off}>
        {label}
      </button>
      {hint && <p className="note">{hint}</p>}
    </form>
  );
}
