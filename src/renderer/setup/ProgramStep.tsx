/*
 * Lists the agent programs with their states, and runs an install or a sign-in in a terminal below
 * the list. Starting one stores it in `tried`. When its terminal ends, `look` has the parent
 * search again, and only after that is the try marked as ended, so that `failed` can compare the
 * state from before with the new one in `programs`. A path typed by hand goes through `look` as
 * well.
 */
import { useState } from "react";
import type { ProviderSummary } from "../../shared/providers";
import { ProgramTerminal } from "../text/terminal/ProgramTerminal";
import { Labelled, MainButton, QuietButton, Spinner, Wrong } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import { withKeyboard } from "../ui/keyboard";
import { qm } from "../ui/qm";

interface ProgramStepProps {
  programs: readonly ProviderSummary[];
  /** Looks for the programs again. */
  onRescan(): Promise<void>;
  /** Says where one is, and looks there. */
  onPlace(id: string, path: string): Promise<void>;
}

interface Tried {
  /**
   * Goes up with each start and is the terminal's key, so another try mounts a new terminal
   * instead of keeping the old one.
   */
  n: number;
  /**
   * As it stood at the start. It must not be refreshed, since `failed` compares the present state
   * with this one.
   */
  program: ProviderSummary;
  /** Gives the terminal's id. */
  start(): Promise<string>;
  /**
   * Set once the search after the terminal's end is through, not at the end itself; otherwise a
   * failure would be reported from the old state. A newer try is left as it is.
   */
  ended: boolean;
}

const STATES: Record<ProviderSummary["detection"]["state"], string> = {
  ready: "ready",
  "needs-sign-in": "not signed in",
  "not-installed": "not installed",
};

/** The agent programs, each with what it needs to be ready. What installs one, or signs in, runs in a terminal right here. */
export function ProgramStep({ programs, onRescan, onPlace }: ProgramStepProps) {
  /** The latest terminal: for which program, how that stood then, and whether the terminal has ended. */
  const [tried, setTried] = useState<Tried>();
  const [looking, setLooking] = useState(false);
  const [placing, setPlacing] = useState(false);
  const missing = programs.filter(({ detection }) => detection.state === "not-installed");

  // Every search passes through here, so the spinner shows and "Look again" is disabled meanwhile.
  // The path fields bring their own search in place of `onRescan`.
  const look = async (search = onRescan) => {
    setLooking(true);
    await search();
    setLooking(false);
  };
  const install = async (id: string) => {
    // The new one goes to its usual place, not to where none was found.
    await onPlace(id, "");
    // Gives the terminal's id, as `start` promises. If clearing the place fails, this is not
    // reached and nothing is installed.
    return qm.installProvider(id);
  };
  // Replaces the try before it, so there is at most one terminal: the first gets number 1, the
  // next 2.
  const open = (program: ProviderSummary, start: Tried["start"]) =>
    setTried((before) => ({ n: (before?.n ?? 0) + 1, program, start, ended: false }));

  // A try has failed when its terminal has ended and the state is the same as before, and not
  // ready. Going from "not-installed" to "needs-sign-in" is progress and says nothing;
  // "needs-sign-in" before and after is reported.
  const failed = programs.find(
    ({ id, detection: { state } }) =>
      tried?.ended && id === tried.program.id && state !== "ready" && state === tried.program.detection.state,
  );
  return (
    <>
      <ul ref={withKeyboard} className="gap-s stack programs">
        {programs.map((program) => {
          const { id, label, detection } = program;
          // An install command is shown as the button's tip; a program that is missing and has
          // none gets no button, only its hint if there is one.
          const { state, version, hint, install: command } = detection;
          return (
            <li className="across" key={id}>
              <span className={`state ${state}`}>
                <OutlineIcon name={state === "ready" ? "tick" : "plug"} size={15} />
              </span>
              <span className="text-quiet text-s grow stack words">
                <strong>{label}</strong>
                <span>{[STATES[state], version].filter(Boolean).join(" · ")}</span>
                {hint && state !== "ready" && <span>{hint}</span>}
              </span>
              {state === "needs-sign-in" && (
                <MainButton onClick={() => open(program, () => qm.openSignIn(id))}>Sign in</MainButton>
              )}
              {state === "not-installed" && command && (
                <MainButton title={command} onClick={() => open(program, () => install(id))}>
                  Install
                </MainButton>
              )}
            </li>
          );
        })}
      </ul>
      {failed && (
        <Wrong>
          That has ended, and {failed.label} is still {STATES[failed.detection.state]}.
        </Wrong>
      )}
      {tried && (
        <ProgramTerminal
          key={tried.n}
          start={tried.start}
          onEnd={() => void look().then(() => setTried((now) => (now === tried ? { ...now, ended: true } : now)))}
        />
      )}
      <p className="again">
        <QuietButton disabled={looking} onClick={() => void look()}>
          Look again
        </QuietButton>
        {looking && <Spinner label="Looking for the programs" />}
        {!looking && <span className="note">after installing or signing in elsewhere</span>}
        {missing.length > 0 && !placing && <QuietButton onClick={() => setPlacing(true)}>Set where it is</QuietButton>}
      </p>
      {placing &&
        missing.map(({ id, label }, i) => (
          <Labelled key={id} label={`Where ${label} is`} note="The path of the program, then Enter">
            <input
              ref={i === 0 ? withKeyboard : undefined}
              className="field mono"
              spellCheck={false}
              maxLength={500}
              onKeyDown={({ key, currentTarget }) => {
                // Only Enter sends the path; leaving the field does not. An empty one is sent too,
                // which is the value `install` uses to clear the place.
                if (key === "Enter") void look(() => onPlace(id, currentTarget.value));
              }}
            />
          </Labelled>
        ))}
    </>
  );
}
