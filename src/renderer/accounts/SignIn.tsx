import { useEffect, useRef, useState } from "react";
import { errText } from "../../bridge/errors";
import type { AccountRow } from "../../shared/projects";
import { TerminalView } from "../text/terminal/lateTerminal";
import { QuietButton, Wrong } from "../ui/Controls";
import { holdKeys } from "../ui/keyboard";
import { qm } from "../ui/qm";

interface SignInProps {
  row: AccountRow;
  /** Looks who is signed in now. */
  onLook(): Promise<void>;
  onClose(): void;
}

/** The program's own sign-in, in a terminal right here. What is typed there goes to the program alone. */
export function SignIn({ row, onLook, onClose }: SignInProps) {
  const [terminal, setTerminal] = useState<string>();
  const [ended, setEnded] = useState(false);
  const [error, setError] = useState("");
  const latest = useRef({ onLook });
  latest.current = { onLook };
  const { provider, id, name } = row;
  const place = useRef<HTMLElement>(null);

  useEffect(() => {
    let shown: string | undefined;
    let gone = false;
    const over = new Set<string>();
    // The code that the browser shows is pasted next. The field of a new account's name would take it, too.
    const typed = holdKeys(undefined, place.current!.closest("dialog")!);
    const end = () => void latest.current.onLook().then(() => !gone && setEnded(true));
    const stop = qm.onPtyExit((pty) => {
      // One that fails at once has ended before its name is known here.
      over.add(pty);
      if (pty === shown) end();
    });
    qm.openSignIn(provider, id || undefined).then(
      (pty) => {
        if (gone) return qm.closeShell(pty);
        shown = pty;
        typed.name(pty);
        setTerminal(pty);
        if (over.has(pty)) end();
      },
      (failure) => {
        typed.end();
        setError(errText(failure));
      },
    );
    return () => {
      gone = true;
      typed.end();
      stop();
      if (shown) qm.closeShell(shown);
    };
  }, [provider, id]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the terminal makes it taller
  useEffect(() => {
    place.current?.scrollIntoView({ block: "nearest" });
  }, [terminal]);

  return (
    <section ref={place} className="spaced sign-in" aria-label={`Sign in to ${name}`}>
      <header>
        <h4 className="grow cut">Sign in to {name}</h4>
        <QuietButton onClick={onClose}>{ended ? "Close" : "Cancel"}</QuietButton>
      </header>
      <Wrong>{error}</Wrong>
      {terminal && (
        <div className="terminal-box">
          <TerminalView key={terminal} ptyId={terminal} visible picked fresh />
        </div>
      )}
      {ended && <p className="note">The sign-in has ended. The list above says whether {name} is signed in.</p>}
    </section>
  );
}
