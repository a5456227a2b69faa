import { useEffect, useRef, useState } from "react";
import { errText } from "../../../bridge/errors";
import { Wrong } from "../../ui/Controls";
import { intoSight } from "../../ui/focus";
import { holdKeys } from "../../ui/keyboard";
import { qm } from "../../ui/qm";
import { TerminalView } from "./lateTerminal";

interface ProgramTerminalProps {
  /** Gives the terminal's id. */
  start(): Promise<string>;
  onEnd(): void;
}

/** A program that runs only here, as a sign-in: it goes with this view. What is typed since the press goes to it alone. */
export function ProgramTerminal({ start, onEnd }: ProgramTerminalProps) {
  const [terminal, setTerminal] = useState<string>();
  const [error, setError] = useState("");
  const first = useRef(start);
  const latest = useRef(onEnd);
  latest.current = onEnd;

  useEffect(() => {
    let shown: string | undefined;
    let gone = false;
    const over = new Set<string>();
    const typed = holdKeys();
    const stop = qm.onPtyExit((pty) => {
      // One that fails at once has ended before its name is known here.
      over.add(pty);
      if (pty === shown) latest.current();
    });
    typed.until(first.current()).then(
      (pty) => {
        if (gone) return qm.closeShell(pty);
        shown = pty;
        typed.name(pty);
        setTerminal(pty);
        if (over.has(pty)) latest.current();
      },
      (failure) => setError(errText(failure)),
    );
    return () => {
      gone = true;
      typed.end();
      stop();
      if (shown) qm.closeShell(shown);
    };
  }, []);

  if (!terminal) return <Wrong>{error}</Wrong>;
  return (
    <div ref={intoSight} className="terminal-box">
      <TerminalView ptyId={terminal} visible picked fresh />
    </div>
  );
}
