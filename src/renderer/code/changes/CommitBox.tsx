import { type KeyboardEvent, useEffect, useState } from "react";
import { TextField } from "../../ui/Controls";
import { drop, keep, recall } from "../../ui/memory";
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

function Box({ agentId, repo = "", label, primary, disabled, hint, act, commit }: CommitBoxProps) {
  const kept = `qm.commit.${agentId} ${repo}`.trimEnd();
  const [message, setMessage] = useState(() => recall(kept) ?? "");
  const [busy, setBusy] = useState(() => underWay.has(kept));
  const off = disabled || busy || !message.trim();
  useEffect(() => {
    const ended = () => {
      setMessage(recall(kept) ?? "");
      setBusy(false);
    };
    underWay.get(kept)?.then(ended, ended);
  }, [kept]);

  const submit = async () => {
    if (off) return;
    setBusy(true);
    const request = () => {
      const done = commit(message).then(() => {
        // What was typed meanwhile is the next message.
        setMessage((now) => (now === message ? "" : now));
        if (recall(kept) === message) drop(kept);
      });
      underWay.set(kept, done);
      return done.finally(() => underWay.delete(kept));
    };
    await act("Committed", request, true);
    setBusy(false);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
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
        onChange={(text) => {
          setMessage(text);
          if (text) keep(kept, text);
          else drop(kept);
        }}
        onKeyDown={onKeyDown}
      />
      <button type="submit" className={`btn ${primary ? "primary" : ""}`} disabled={off}>
        {label}
      </button>
      {hint && <p className="note">{hint}</p>}
    </form>
  );
}
