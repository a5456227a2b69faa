/*
 * Leads through the first setup in three steps, a program, a folder and the first agent, or shows
 * the programs alone when reopened. The current step isn't stored but worked out from the props at
 * each render, so the parent moves things on by passing new `providers` or another `folder`.
 * `Setup` itself keeps the name being typed, which both the hiring form and the row of figures
 * use. Hiring and skipping both save the setup as done through `onPrefs`.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { HireOptions } from "../../shared/agents";
import type { Preferences, PreferencesPatch } from "../../shared/preferences";
import type { WorkspaceList } from "../../shared/projects";
import type { ProviderSummary } from "../../shared/providers";
import { PixelSprite, PixelWord } from "../pixel/PixelImage";
import type { Role } from "../pixel/sprites";
import { LinkButton } from "../ui/Controls";
import { whole } from "../ui/device";
import { IconButton, OutlineIcon } from "../ui/Icons";
import { focusOn } from "../ui/keyboard";
import { useEsc } from "../ui/popups";
import { FolderStep } from "./FolderStep";
import { HireStep } from "./HireStep";
import { ProgramStep } from "./ProgramStep";
import "./setup.css";

interface SetupProps {
  providers: ProviderSummary[];
  prefs: Preferences;
  onPrefs(patch: PreferencesPatch): void;
  projects: WorkspaceList | undefined;
  /**
   * Null, or empty, holds the setup at the second step.
   */
  folder: string | null;
  onPick(): Promise<void>;
  onOpen(path: string): Promise<void>;
  /** Looks for the programs again. */
  onRescan(): Promise<void>;
  /** Says where a program is, and looks there. */
  onPlace(id: string, path: string): Promise<void>;
  /** Fails with the refusal. */
  onHire(options: HireOptions, name: string, crew: boolean): Promise<void>;
  onClose(): void;
  /** It was asked for again; the first time it can't be closed without a choice. */
  reopened: boolean;
  /** The program to begin with. */
  program?: string;
  /** What can be switched on for all agents. */
  features: ReactNode;
}

interface StepProps {
  n: number;
  title: string;
  /**
   * Children are rendered only for "now", so a step that stops being current unmounts them and
   * loses what they kept, such as a chosen mode or an open terminal.
   */
  state: "done" | "now" | "later";
  /** What was chosen, once it is done. */
  chosen?: ReactNode;
  children: ReactNode;
}

function Step({ n, title, state, chosen, children }: StepProps) {
  return (
    <li className={state} aria-current={state === "now" ? "step" : undefined}>
      <span className="n">{state === "done" ? <OutlineIcon name="tick" size={13} /> : n}</span>
      <div>
        <h2>{title}</h2>
        {state === "done" && chosen}
      </div>
      {state === "now" && <div className="stack step-body">{children}</div>}
    </li>
  );
}

const CREW: [name: string, role: Role][] = [
  ["mara", "senior"],
  ["otto", "boss"],
  ["pip", "intern"],
];

/** A piece of the office: who works there, and a little apart whoever is about to be hired. */
function Front({ newcomer }: { newcomer: string }) {
  // The newcomer stands last, as "New hire" until there is a name. With places as keys, typing
  // changes that one figure instead of mounting another for each letter.
  return (
    <div className="setup-front" aria-hidden="true">
      {[...CREW, [newcomer || "New hire", "senior"] as const].map(([name, role], i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a place, whoever stands there
        <PixelSprite key={i} name={name} role={role} scale={whole(3.4)} />
      ))}
    </div>
  );
}

/** The programs alone, over a window that is set up. */
function Again({ onClose, children }: { onClose(): void; children: ReactNode }) {
  const section = useRef<HTMLElement>(null);
  const done = useRef<HTMLButtonElement>(null);
  useEsc(section, onClose);
  // A program that needs something has it already.
  useEffect(() => {
    // Refs of the children are attached before this runs, so focus that one of them took is found
    // inside the section and left there. Otherwise it goes to Done, so the keyboard doesn't stay
    // in the window behind.
    if (!section.current!.contains(document.activeElement)) focusOn(done.current);
  }, []);
  return (
    <section ref={section} className="setup" aria-label="Set up">
      <div className="stack setup-in">
        <header className="again-head">
          <h1>Agent programs</h1>
          <IconButton icon="cross" label="Close" tip="Esc" onClick={onClose} />
        </header>
        {children}
        <button ref={done} type="button" className="btn primary finished" onClick={onClose}>
          Done
        </button>
      </div>
    </section>
  );
}

/** The first steps: a program, a folder, the first agent. */
export function Setup(props: SetupProps) {
  const { providers, prefs, onPrefs, projects, folder, onPick, onOpen, onRescan, onPlace, onHire, onClose, reopened } =
    props;
  // Kept here and not in `HireStep`, because `Front` shows it as well and it outlives that step's
  // form.
  const [name, setName] = useState("");
  const ready = providers.filter(({ detection }) => detection.state === "ready");
  // The saved choice counts only while it is ready; otherwise the first ready program is taken.
  // With "b" saved but only "a" and "c" ready, it is "a". With none ready it is undefined.
  const program = ready.find(({ id }) => id === prefs.setup.defaultProvider) ?? ready[0];
  // Matters only when reopened: with no id, or one that isn't known, all programs are listed.
  const wanted = providers.find(({ id }) => id === props.program);
  // The first thing missing decides, so a program that is no longer ready brings back step 1 even
  // when a folder is open.
  const now = !program ? 1 : !folder ? 2 : 3;
  // With `now` at 2, step 1 is "done", step 2 "now" and step 3 "later".
  const stateOf = (n: number) => (n < now ? "done" : n === now ? "now" : "later");
  // Saves the program in use as the default along with it, so a fallback to another ready one
  // replaces the earlier choice. Both callers are rendered only when there is a program.
  const finish = () => onPrefs({ setup: { done: true, defaultProvider: program?.id ?? "" } });

  if (reopened)
    return (
      <Again onClose={onClose}>
        <ProgramStep programs={wanted ? [wanted] : providers} onRescan={onRescan} onPlace={onPlace} />
      </Again>
    );

  return (
    <section className="setup" aria-label="Set up">
      <div className="stack setup-in">
        <header>
          <PixelWord text="quillmoor" scale={whole(5)} />
          <p>An office of coding agents. Give them work, watch them do it, step in when they ask.</p>
        </header>
        <Front newcomer={name.trim()} />
        <ol className="stack setup-steps">
          <Step
            n={1}
            title="An agent program"
            state={stateOf(1)}
            chosen={
              <span className="baseline chosen">
                {program?.label} {program?.detection.version} is ready, signed in as you
              </span>
            }
          >
            <ProgramStep programs={providers} onRescan={onRescan} onPlace={onPlace} />
          </Step>
          <Step
            n={2}
            title="A project folder"
            state={stateOf(2)}
            chosen={
              <span className="baseline chosen">
                <code>{folder}</code>
                <LinkButton onClick={onPick}>Change</LinkButton>
              </span>
            }
          >
            <FolderStep projects={projects} onPick={onPick} onOpen={onOpen} />
          </Step>
          <Step n={3} title="Your first agent" state={stateOf(3)}>
            {program && (
              <HireStep
                program={program}
                name={name}
                onName={setName}
                onHire={async (...hire) => {
                  // A refusal throws here, before `finish`: the setup isn't saved as done, and
                  // `HireStep` shows the error and can try again.
                  await onHire(...hire);
                  finish();
                }}
              />
            )}
          </Step>
        </ol>
        {now === 3 && <div className="setup-features">{props.features}</div>}
        {program && (
          <button
            type="button"
            className="btn quiet skip"
            onClick={() => {
              // Skipping saves the same as hiring does, so the setup counts as done without an
              // agent. Here the closing is asked for as well, which the hiring path leaves to the
              // parent.
              finish();
              onClose();
            }}
          >
            Look around first
          </button>
        )}
      </div>
    </section>
  );
}
