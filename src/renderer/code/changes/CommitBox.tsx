import { type KeyboardEvent, useEffect, useState } from "react";
import { messageFile } from "../../../shared/code";
import { TextField } from "../../ui/Controls";
import { qm } from "../../ui/qm";
import { keepUnsaved } from "../unsaved";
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
/** What was typed in this page and isn't committed. */
const typed = new Map<string, string>();

/** A message and the button that commits with it. What is half written there waits until the person comes back. */
export const CommitBox = (props: CommitBoxProps) => <Box key={`${props.agentId} ${props.repo ?? ""}`} {...props} />;

function Box({ agentId, repo, label, primary, disabled, hint, act, commit }: CommitBoxProps) {
  const file = messageFile(repo);
  const key = `${agentId} ${file}`;
  const [message, setMessage] = useState(() => typed.get(key) ?? "");
  const [busy, setBusy] = useState(() => underWay.has(key));
  const off = disabled || busy || !message.trim();
  useEffect(() => {
    const ended = () => {
      setMessage(typed.get(key) ?? "");
      setBusy(false);
    };
    underWay.get(key)?.then(ended, ended);
    if (typed.has(key)) return;
    // What another window or an earlier start of the app left; whoever writes already is quicker.
    const fill = (text = "") => setMessage((now) => (typed.has(key) ? now : text));
    qm.code.unsaved(agentId, file).then(
      (left) => fill(left?.text),
      () => {},
    );
  }, [key, agentId, file]);

  const keep = () => keepUnsaved(agentId, file, () => (typed.get(key) ? { text: typed.get(key)!, saved: "" } : null));
  const submit = async () => {
    if (off) return;
    setBusy(true);
    const request = () => {
      const done = commit(message).then(() => {
        // What was typed meanwhile is the next message.
        setMessage((now) => (now === message ? "" : now));
        if ((typed.get(key) ?? message) !== message) return;
        typed.delete(key);
        keep();
      });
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
        onChange={(text) => {
          setMessage(text);
          typed.set(key, text);
          keep();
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
