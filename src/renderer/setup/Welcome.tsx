/*
 * Draws the page for a project without agents: a sample crew, then two numbered steps, folder
 * first and agent second. It holds no state of its own. Everything turns on whether a folder is
 * given: that marks which step is done, current or later, moves the primary button from the first
 * step to the second, and brings up the two links below. Each choice goes straight out through a
 * callback, and the page changes when the caller passes a new folder.
 */
import { baseName } from "../../shared/paths";
import { FigureSpot } from "../pixel/FigureSpot";
import { PixelWord } from "../pixel/PixelImage";
import type { Role } from "../pixel/sprites";
import { LinkButton } from "../ui/Controls";
import { whole } from "../ui/device";
import { OutlineIcon } from "../ui/Icons";
import "./setup.css";
import "./welcome.css";

/**
 * Choices go up and the folder comes down, so a pick shows here once the caller passes the picked
 * folder back in.
 */
interface WelcomeProps {
  /**
   * Null while none is chosen. The checks go by truthiness, so an empty string would count as none
   * too.
   */
  folder: string | null;
  /** Choose a folder. */
  onPick(): void;
  /**
   * Can't be called without a folder, as its button is disabled then; the links for onCrew and
   * onHistory aren't even drawn.
   */
  onHire(): void;
  /** Hire the starter crew. */
  onCrew(): void;
  /** Show the folder's past conversations. */
  onHistory(): void;
}

/** The names only choose the figures' looks. */
const CREW: { name: string; role: Role; title: string; line: string }[] = [
  { name: "mara", role: "senior", title: "Senior", line: "Takes a task and works at a desk." },
  { name: "otto", role: "boss", title: "Boss", line: "Wears the crown while it delegates." },
  { name: "pip", role: "intern", title: "Intern", line: "A sub-agent, at the meeting table." },
];

/** The panel of a project without agents: what this place is, and the one next step. */
export function Welcome({ folder, onPick, onHire, onCrew, onHistory }: WelcomeProps) {
  // Stays null without a folder, which does no harm: it is printed just in the branch that has
  // one.
  const name = folder && baseName(folder);
  return (
    <section className="stack welcome fade-below" aria-label="Get started">
      <h1>
        <PixelWord text="now hiring" scale={whole(4)} />
      </h1>
      <p className="lead">
        Every agent is a real coding agent session (Claude Code) with its own desk, terminal and git branch. Watch them
        work, step in when they ask.
      </p>
      <ul className="who" aria-label="Who works here">
        {CREW.map(({ name: sample, role, title, line }) => (
          <li key={role}>
            <FigureSpot name={sample} role={role} />
            <strong>{title}</strong>
            <span>{line}</span>
          </li>
        ))}
      </ul>
      <ol className="stack next-steps">
        <li className={folder ? "done" : "now"}>
          <span className="n">{folder ? <OutlineIcon name="tick" size={13} /> : 1}</span>
          {folder ? (
            <p>
              Working in <code>{name}</code>
            </p>
          ) : (
            <p>Pick the project folder your agents will work on.</p>
          )}
          <button type="button" className={`btn ${folder ? "" : "primary"}`} onClick={onPick}>
            {folder ? "Change" : "Open folder…"}
          </button>
        </li>
        <li className={folder ? "now" : "later"}>
          <span className="n">2</span>
          <p>Hire your first agent. Choose its model and how much it may do alone.</p>
          <button type="button" className={`btn ${folder ? "primary" : ""}`} disabled={!folder} onClick={onHire}>
            + Agent
          </button>
        </li>
      </ol>
      {folder && (
        <LinkButton
          title="Hires an Explorer, a Test writer and a Reviewer, each with its own branch and sensible permissions"
          onClick={onCrew}
        >
          Or hire a starter crew: Explorer, Test writer, Reviewer
        </LinkButton>
      )}
      {folder && <LinkButton onClick={onHistory}>Or bring back an earlier conversation from this folder</LinkButton>}
      <p className="note">
        Uses the agent tools you already have, signed in as you. Nothing here touches their credentials.
      </p>
    </section>
  );
}
