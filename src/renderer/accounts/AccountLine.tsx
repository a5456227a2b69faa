/*
 * Draws one account as a list item and swaps its contents for a small rename form while the name
 * is being edited. The row and the callbacks come from the parent, which does the real work; what
 * is kept here is whether the form is open and, inside it, the draft and the last refusal. A save
 * goes up through onRename: the form closes when that promise resolves, and stays with its draft
 * and the reason when it rejects.
 */
import { type FormEvent, useState } from "react";
import { errText } from "../../bridge/errors";
import { accountColor, isUsable } from "../../shared/accounts";
import type { AccountRow } from "../../shared/projects";
import { counted } from "../../shared/words";
import { useSetting } from "../state/preferences";
import { Field, QuietButton } from "../ui/Controls";
import { IconButton } from "../ui/Icons";
import { comesBack, withKeyboard } from "../ui/keyboard";

/** Where one of them is chosen. */
export const choiceOf = (row: AccountRow): string => (isUsable(row) ? row.name : `${row.name} (signed out)`);

interface AccountLineProps {
  row: AccountRow;
  /** Somebody signs in: one at a time. */
  busy: boolean;
  /** Fails with the refusal, which the line shows. */
  onRename(name: string): Promise<void>;
  onSignIn(): void;
  /**
   * The line asks nothing before it calls this, so any confirmation is up to the caller.
   */
  onRemove(): void;
}

/** One login: who it is, who works on it, and what can be done about it. */
export function AccountLine({ row, busy, onRename, onSignIn, onRemove }: AccountLineProps) {
  const accounts = useSetting("accounts");
  const [naming, setNaming] = useState(false);
  const { id, name, email, dir, agents, cloud, loggedIn } = row;
  // A cloud row without a login shows this phrase in place of an email. Empty facts are filtered
  // out when the line is drawn, so a row with no email starts with its agent count and has no
  // stray dot in front.
  const who = cloud && !loggedIn ? "Cloud platform, needs no sign-in" : email;
  const facts = [who, counted(agents, "agent"), dir];
  return (
    <li className="across account">
      <span className="dot" style={{ color: accountColor(accounts, id) }} />
      {naming ? (
        <Rename name={name} onRename={onRename} onClose={() => setNaming(false)} />
      ) : (
        <>
          <div className="grow stack words">
            <strong className="medium cut">{name}</strong>
            <small className="text-s text-muted cut">{facts.filter(Boolean).join(" · ")}</small>
          </div>
          {!isUsable(row) && (
            <>
              <span className="text-ask firm text-s out">Signed out</span>
              <button type="button" className="btn small primary soft" disabled={busy} onClick={onSignIn}>
                Sign in
              </button>
            </>
          )}
          <IconButton
            ref={comesBack}
            icon="pencil"
            label={`Rename ${name}`}
            tip="Rename"
            onClick={() => setNaming(true)}
          />
          {id ? (
            <IconButton icon="trash" label={`Remove ${name}`} tip="Remove" onClick={onRemove} />
          ) : (
            <span className="icon-btn" aria-hidden="true" />
          )}
        </>
      )}
    </li>
  );
}

interface RenameProps extends Pick<AccountLineProps, "onRename"> {
  name: string;
  onClose(): void;
}

function Rename({ name, onRename, onClose }: RenameProps) {
  // The name is read once, at mount. The form is mounted anew each time it opens, so a cancelled
  // draft is gone the next time.
  const [text, setText] = useState(name);
  const [error, setError] = useState("");
  const save = (event: FormEvent) => {
    event.preventDefault();
    // The trimmed draft is compared, so "Work " for "Work" just closes without a call. Anything
    // else goes up as it was typed.
    if (text.trim() === name) return onClose();
    onRename(text).then(onClose, (failure) => setError(errText(failure)));
  };
  return (
    <form ref={withKeyboard} className="naming" onSubmit={save}>
      <Field
        aria-label={`New name of ${name}`}
        maxLength={40}
        value={text}
        onFocus={(event) => event.target.select()}
        onChange={(text) => {
          setText(text);
          // A refusal belongs to the text that was sent, so it goes as soon as that text changes.
          setError("");
        }}
        onKeyDown={(event) => {
          // Other keys pass through untouched, so Enter still submits the form.
          if (event.key !== "Escape") return;
          // The window around it stays open.
          event.preventDefault();
          event.stopPropagation();
          onClose();
        }}
      />
      <button type="submit" className="btn small" disabled={!text.trim()}>
        Save
      </button>
      <QuietButton onClick={onClose}>Cancel</QuietButton>
      {error && (
        <span className="wrong" role="alert">
          {error}
        </span>
      )}
    </form>
  );
}
