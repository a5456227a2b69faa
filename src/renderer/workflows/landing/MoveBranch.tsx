/*
 * Walks one card through a small state machine in which `phase` holds everything. `look` asks for
 * a plan and ends in `plan`, `blocked` or `error`; from a plan, `move` goes through `working` and
 * ends at idle, with the result handed up through `onMoved`, or in a phase that tells why not. The
 * plan travels inside the phase, so a retry after a conflict works from the same plan and head as
 * the first try.
 */
import { type ReactNode, useState } from "react";
import { errText } from "../../../bridge/errors";
import type { Moved, MovePlan, MoveRefusal } from "../../../shared/move";
import { counted } from "../../../shared/words";
import { Button, Check, MainButton, Spinner } from "../../ui/Controls";
import { qm } from "../../ui/qm";
import { toast } from "../../ui/toasts";
import { LandingCard } from "./LandingCard";

/** The most commits that the list shows. */
const SHOWN = 40;

interface Stopped {
  at: "stopped";
  plan: MovePlan;
  /** The commit that doesn't apply, and the files that it is about. */
  sha: string;
  subject: string;
  files: string[];
  /** What this move was to take along. */
  pick: string[];
}

type Phase =
  | { at: "idle" | "loading" | "working" }
  | { at: "plan"; plan: MovePlan; ticked: ReadonlySet<string> }
  | Stopped
  | { at: "blocked" | "error"; text: string };

const IDLE: Phase = { at: "idle" };

/** What the person can take back. */
export interface MovedBranch extends Moved {
  /** How many of its commits the base had already. */
  already: number;
  base: string;
}

interface MoveBranchProps {
  agentId: string;
  agentName: string;
  branch: string;
  base: string;
  title: string;
  tag: string;
  onMoved(moved: MovedBranch): void;
}

/** Helps a branch that shares no history with its base: its own commits go onto the base, or it starts over there. */
export function MoveBranch({ agentId, agentName, branch, base, title, tag, onMoved }: MoveBranchProps) {
  const [phase, setPhase] = useState<Phase>(IDLE);
  const cancel = (word: string) => <Button onClick={() => setPhase(IDLE)}>{word}</Button>;

  const look = async () => {
    setPhase({ at: "loading" });
    try {
      const plan = await qm.finishMovePlan(agentId);
      // A plan that is blocked is not kept: its text alone goes into the phase, and the way on is
      // to go back and look again. Otherwise each commit of `mine` starts out ticked.
      const text = blockedText(agentName, plan);
      setPhase(text ? { at: "blocked", text } : { at: "plan", plan, ticked: new Set(plan.mine.map(({ sha }) => sha)) });
    } catch (error) {
      setPhase({ at: "error", text: errText(error) });
    }
  };
  // An empty `pick` means starting over from the base, taking no commit along.
  const move = async (plan: MovePlan, pick: string[]) => {
    setPhase({ at: "working" });
    try {
      const answer = await qm.finishMove(agentId, pick, plan.head);
      // A refusal comes back as an answer with `ok` false and is sorted by its kind; what is
      // thrown lands in `error` below.
      if (!answer.ok) return setPhase(refused(answer, plan, pick));
      setPhase(IDLE);
      onMoved({ ...answer, already: plan.already, base: plan.base });
    } catch (error) {
      setPhase({ at: "error", text: errText(error) });
    }
  };

  // `shown` is the name of the phase, so ticking a commit, which stays in `plan`, doesn't make the
  // answers wait again, while going from `working` to `stopped` does.
  const card = (children: ReactNode, answers?: ReactNode) => (
    <LandingCard
      label={`${agentName}'s branch has no shared history`}
      tag={tag}
      tone="bad"
      title={title}
      shown={phase.at}
      quiet={phase.at === "idle" || phase.at === "loading"}
      busy={phase.at === "loading"}
      answers={answers}
    >
      {children}
    </LandingCard>
  );

  switch (phase.at) {
    case "idle":
      return card(null, <MainButton onClick={() => void look()}>Move onto {base}…</MainButton>);
    case "loading":
      return card(null, <span className="note">Looking…</span>);
    case "working":
      return card(
        <p className="across">
          <Spinner label="Moving" />
          <span>
            Moving {branch} onto {base}… Your files are not touched until it is done; if anything goes wrong the branch
            is put back.
          </span>
        </p>,
      );
    case "blocked":
    case "error":
      return card(
        <p role={phase.at === "error" ? "alert" : undefined}>Can not move it yet: {phase.text}</p>,
        cancel("Back"),
      );
    case "plan": {
      const { plan, ticked } = phase;
      // Filtering `mine` keeps the plan's order. A Set keeps the order of insertion: with a, b, c,
      // unticking a and ticking it again leaves b, c, a in `ticked`, yet `pick` is still a, b, c.
      const pick = plan.mine.map(({ sha }) => sha).filter((sha) => ticked.has(sha));
      const tick = (sha: string, on: boolean) => {
        const next = new Set(ticked);
        if (on) next.add(sha);
        else next.delete(sha);
        setPhase({ ...phase, ticked: next });
      };
      return card(
        <Plan plan={plan} ticked={ticked} onTick={tick} />,
        <>
          {plan.mine.length > 0 && (
            <MainButton disabled={pick.length === 0} onClick={() => void move(plan, pick)}>
              Move {counted(pick.length, "commit")} onto {plan.base}
            </MainButton>
          )}
          <button
            type="button"
            className={plan.mine.length > 0 ? "btn" : "btn primary"}
            onClick={() => void move(plan, [])}
          >
            Start over from {plan.base}
            {plan.mine.length > 0 && " (drop them)"}
          </button>
          {cancel("Cancel")}
        </>,
      );
    }
    case "stopped": {
      const { plan, sha, subject, files, pick } = phase;
      // Stopped at b out of a, b, c, this leaves a, c. Had b been the lone pick it would leave
      // nothing, and `move` takes an empty list for starting over; hence the button for it shows
      // from two picks up.
      const others = pick.filter((one) => one !== sha);
      // `toast` is the second argument of `then`: a message that fails to send is reported and the
      // card stays stopped, with its other answers.
      const askAgent = () => qm.chatSend(agentId, moveItYourself(phase)).then(() => setPhase(IDLE), toast);
      return card(
        <p>
          <span className="pill as-words bad">STOPPED</span> Commit <code>{sha.slice(0, 7)}</code>{" "}
          {subject && `(${subject}) `}
          does not apply on {plan.base}. It changes{" "}
          {files.map((file, i) => (
            <span key={file}>
              {i > 0 && ", "}
              <code>{file}</code>
            </span>
          ))}
          , which {plan.base} has changed since. Nothing was moved: the branch is exactly as it was.
        </p>,
        <>
          <MainButton onClick={() => void askAgent()}>Ask {agentName} to move it</MainButton>
          {pick.length > 1 && (
            <Button onClick={() => void move(plan, others)}>Skip this commit and move the other {others.length}</Button>
          )}
          {cancel("Cancel")}
        </>,
      );
    }
  }
}

interface PlanProps {
  plan: MovePlan;
  ticked: ReadonlySet<string>;
  onTick(sha: string, on: boolean): void;
}

/**
 * Draws the plan and holds no state; ticks go up through `onTick`. With 45 commits it lists 40 and
 * says "and 5 more"; those five have no checkbox and stay ticked as `look` left them.
 */
function Plan({ plan: { base, mine, already }, ticked, onTick }: PlanProps) {
  return (
    <>
      <p>
        Compared with <b>{base}</b> by what each commit changes: <b>{already}</b> of this branch's commits are already
        in {base} (same changes, different history).{" "}
        {mine.length > 0 ? (
          <>
            <b>{mine.length}</b> {mine.length === 1 ? "is" : "are"} not there. Those are the ones to move; untick any
            you do not want.
          </>
        ) : (
          `None is missing from it: the branch can start over from ${base}.`
        )}{" "}
        A copy of the branch as it is now is kept as a backup branch.
      </p>
      {mine.length > 0 && (
        <ul className="commits-to-move fade-below" aria-label="Commits to move">
          {mine.slice(0, SHOWN).map(({ sha, subject }) => (
            <li key={sha}>
              <Check
                label={
                  <>
                    <code>{sha.slice(0, 7)}</code> {subject}
                  </>
                }
                checked={ticked.has(sha)}
                onChange={(on) => onTick(sha, on)}
              />
            </li>
          ))}
          {mine.length > SHOWN && <li className="note">and {mine.length - SHOWN} more (all are moved when ticked)</li>}
        </ul>
      )}
    </>
  );
}

/**
 * Undefined means that nothing stands in the way, which is how `look` tells the two apart. A count
 * of 1 gives "1 file is not committed", 3 gives "3 files are not committed".
 */
function blockedText(agentName: string, { blocked }: MovePlan): string | undefined {
  if (!blocked) return undefined;
  if (blocked.kind === "working") return `${agentName} is working. It can be moved when the turn ends.`;
  const files = blocked.count === 1 ? "1 file is" : `${blocked.count} files are`;
  return `${files} not committed (the Code tab shows them). Commit them first so nothing is lost.`;
}

/**
 * A conflict needs a `sha` to become `stopped`, since that card names the commit and can skip it;
 * without one it ends as `error`. `working` and `uncommitted` become `blocked`, which is drawn
 * without the alert role.
 */
function refused({ kind, message, sha, subject = "", files = [] }: MoveRefusal, plan: MovePlan, pick: string[]): Phase {
  if (kind === "conflict" && sha) return { at: "stopped", plan, sha, subject, files, pick };
  return { at: kind === "working" || kind === "uncommitted" ? "blocked" : "error", text: message };
}

/**
 * An empty subject makes its `&&` yield an empty string, so the brackets go with it.
 */
const moveItYourself = ({ plan: { base }, sha, subject, files }: Stopped): string =>
  [
    `Please move your branch onto ${base} yourself.`,
    `It shares no history with ${base} (it was rewritten).`,
    `The app moved your commits automatically but ${sha.slice(0, 7)} ${subject && `(${subject}) `}does not apply on ${base} (${files.join(", ")}).`,
    `Keep a backup branch first, start from ${base}, and re-apply your own work on top.`,
  ].join(" ");
