import { type KeyboardEvent, useEffect, useState } from "react";
import { TextField } from "../../ui/Controls";
import { keepWriting, recallWriting } from "../../ui/writing";
import type { Act } from "./act";

interface CommitBoxProps {
  agentId: string;
  repo?: string;
  label: string;
  primary?: boolean;
  disabled?: boolean;
  hint?: string;
  act: Act;
  commit(message: string): Promise<void>;
}

/** Commits that haven't ended yet: a hook may take minutes, and the person turns to another view and back. */
const underWay = new Map<string, Promise<unknown>>();

/** A message and the button that commits with it. What is half written there waits until the person comes back. */
export const CommitBox = (props: CommitBoxProps) => <Box key={`${props.agentId} ${props.repo ?? ""}`} {...props} />;

function Box({ agentId, repo, label, primary, disabled, hint, act, commit }: CommitBoxProps) {
  const key = `qm.commit.${agentId} ${repo ?? ""}`;
  const typed = () => recallWriting<{ text: string }>(key)?.text ?? "";
  const [message, setMessage] = useState(typed);
  const [busy, setBusy] = useState(() => underWay.has(key));
  const off = disabled || busy || !message.trim();
  const write = (text: string) => {
    setMessage(text);
    keepWriting(key, text ? { text } : undefined);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: one that was under way when the person came back
  useEffect(() => {
    const ended = () => {
      setMessage(typed);
      setBusy(false);
    };
    underWay.get(key)?.then(ended, ended);
  }, [key]);

  const submit = async () => {
    if (off) return;
    setBusy(true);
    const request = () => {
      // What was typed meanwhile is the next message.
      const done = commit(message).then(() => typed().startsWith(message) && write(typed().slice(message.length)));
      underWay.set(key, done);
      return done.finally(() => underWay.delete(key));
    };
    await act("Committed", request, true);
    setBusy(false);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.shiftKey) return;
    event.preventDefault();
    void submit();
  };

  return (
    <form
      className="wraps commit-box"
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      <TextField
        rows={1}
        placeholder="Message…"
        aria-label="Commit message"
        title="Enter commits, Shift+Enter starts a new line"
        value={message}
        onChange={write}
        onKeyDown={onKeyDown}
      />
      <button type="submit" className={`btn ${primary ? "primary" : ""}`} disabled={off}>
        {label}
      </button>
      {hint && <p className="note">{hint}</p>}
    </form>
  );
}
