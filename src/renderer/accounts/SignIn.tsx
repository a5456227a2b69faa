import { useEffect, useRef, useState } from "react";
import { errText } from "../../bridge/errors";
import type { AccountRow } from "../../shared/projects";
import { TerminalView } from "../text/terminal/lateTerminal";
import { QuietButton, Wrong } from "../ui/Controls";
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

  useEffect(() => {
    let shown: string | undefined;
    let gone = false;
    const over = new Set<string>();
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
        setTerminal(pty);
        if (over.has(pty)) end();
      },
      (failure) => setError(errText(failure)),
    );
    return () => {
      gone = true;
      stop();
      if (shown) qm.closeShell(shown);
    };
  }, [provider, id]);

  const place = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the terminal makes it taller
  useEffect(() => {
    place.current?.scrollIntoView({ block: "nearest" });
  }, [terminal]);

  return (
    <section ref={place} className="sign-in" aria-label={`Sign in to ${name}`}>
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
