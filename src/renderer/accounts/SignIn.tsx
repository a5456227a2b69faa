/*
 * Runs an account's sign-in in a terminal inside the page. The terminal starts it through
 * qm.openSignIn, and once it ends, onLook runs before the view turns to its ended state.
 */
import { useState } from "react";
import type { AccountRow } from "../../shared/projects";
import { ProgramTerminal } from "../text/terminal/ProgramTerminal";
import { QuietButton } from "../ui/Controls";
import { qm } from "../ui/qm";

interface SignInProps {
  row: AccountRow;
  /** Looks who is signed in now. */
  onLook(): Promise<void>;
  onClose(): void;
}

/** The program's own sign-in, in a terminal right here. */
export function SignIn({ row, onLook, onClose }: SignInProps) {
  // Turns true only after onLook has resolved, so the note that points to the list doesn't appear
  // while the look is still under way.
  const [ended, setEnded] = useState(false);
  const { provider, id, name } = row;
  return (
    <section className="spaced" aria-label={`Sign in to ${name}`}>
      <header>
        <h4 className="grow cut">Sign in to {name}</h4>
        <QuietButton onClick={onClose}>{ended ? "Close" : "Cancel"}</QuietButton>
      </header>
      <ProgramTerminal
        start={() => qm.openSignIn(provider, id || undefined)}
        onEnd={() => void onLook().then(() => setEnded(true))}
      />
      {ended && <p className="note">The sign-in has ended. The list above says whether {name} is signed in.</p>}
    </section>
  );
}
