/*
 * Puts a run's track over the chat of its agent and, on demand, a card with what the person can do
 * at the present step. RunBar finds that step from the run's states; a press on the present
 * station first looks for a card in the chat that already asks, and opens StepWays only if there
 * is none. StepWays boils the step down to one Turn, which picks both the words and most of the
 * buttons. Each request goes through the shared send of useAnswer and closes the card once it
 * succeeds.
 */
import { type ReactNode, useRef, useState } from "react";
import { listed } from "../../../shared/words";
import { alongWith } from "../../../shared/workflows/along";
import { asksYouButNever, isLanding, type RunStep } from "../../../shared/workflows/definition";
import { isOpenWork, lanesOf } from "../../../shared/workflows/lanes";
import type { Run } from "../../../shared/workflows/run";
import { asksForWord, type StepCtx, type StepView, stepOn, stepsLeft } from "../../../shared/workflows/steps";
import { failedPush } from "../../../shared/workflows/trouble";
import { useReadFirst } from "../../prompts/useReadFirst";
import type { LandingPill, Track } from "../../state/runs/track";
import { statesOf, useCtxFor, useRunsOf } from "../../state/workflows";
import { Button, Wrong } from "../../ui/Controls";
import { findAll } from "../../ui/focus";
import { focusOn } from "../../ui/keyboard";
import { useEsc } from "../../ui/popups";
import { qm } from "../../ui/qm";
import { run as tryTo } from "../../ui/toasts";
import { useAnswer } from "../gates/useAnswer";
import { RunTrack } from "./RunTrack";

interface RunBarProps {
  run: Run;
  ctx: StepCtx;
  track: Track;
  agentName: string;
  landing?: LandingPill;
}

/** Brings the card that asks in the same chat into sight, and the keyboard to it; whether there is one. */
function showGate(bar: Element): boolean {
  const chat = bar.closest(".chat");
  // The last match is taken, so with several cards in the chat the lowest in the document wins.
  // Outside a chat this is null, and the caller falls back to its own card.
  const gate = chat && findAll(chat, ".gate").at(-1);
  if (!gate) return false;
  // Pressed only if the card has such a button, and before scrolling, so that the scroll starts
  // after the request to open.
  gate.querySelector<HTMLElement>("[aria-label='Open the card']")?.click();
  gate.scrollIntoView({ block: "center" });
  // None of its answers: the next key must not press one.
  focusOn(gate, { preventScroll: true });
  return true;
}

/** The task over its agent's chat. The present station opens what the person can do there. */
export function RunBar({ run, ctx, track, agentName, landing }: RunBarProps) {
  const bar = useRef<HTMLDivElement>(null);
  // A press while open just closes, without looking for a gate. A press while closed opens the
  // card only if showGate found nothing, so the same question is not put in two places.
  const [open, setOpen] = useState(false);
  const view = stepOn(statesOf(run, ctx));
  // Undefined for a run without a workflow or with no present step; the card is then not drawn,
  // even if open is true.
  const step = run.workflow?.steps.find(({ id }) => id === view?.id);
  return (
    <div ref={bar}>
      <RunTrack
        track={track}
        agentId={run.agent}
        agentName={agentName}
        landing={landing}
        picked={open}
        onNow={() => setOpen(!open && !showGate(bar.current!))}
        onReopen={() => tryTo(() => qm.landingReopen(run.agent))}
      />
      {open && view && step && (
        <StepWays
          {...{ run, view, step, agentName }}
          left={stepsLeft(statesOf(run, ctx)).map(({ name }) => name)}
          onClose={() => setOpen(false)}
        />
      )}
    </div>
  );
}

interface StepWaysProps {
  run: Run;
  step: RunStep;
  view: StepView;
  /** The names of the steps that are still to do. */
  left: string[];
  agentName: string;
  onClose(): void;
}

/**
 * Keys the words in wordsOf, where Record demands an entry for each, and steers the buttons in
 * StepWays. A new turn needs a look at both.
 */
type Turn = "run" | "answer" | "early" | "back" | "read" | "land" | "push" | "unpushed" | "report" | "agent" | "app";

/** Whose turn it is at the step. */
function turnOf(run: Run, { kind, by }: RunStep, view: StepView): Turn {
  // The order of these tests matters. What the step's view says comes before its kind, so a merge
  // that waits for Run gives "run", not "land", and an open question wins over "early".
  if (view.toRun) return "run";
  if (asksForWord(view)) return "answer";
  if (view.early) return "early";
  // Has to stand before the tests by kind below: a pr step that is running again would otherwise
  // read as ready to push.
  if (view.state === "running" && (isLanding(kind) || kind === "audit")) return "back";
  if (kind === "merge") return "land";
  if (kind === "pr") return failedPush(run, view) ? "unpushed" : "push";
  // A running audit was caught above as "back", so of the two only a running check gets the app's
  // turn here.
  if (kind === "check" || kind === "audit") return view.state === "waiting" ? "read" : "app";
  // Only work that is not the person's can be closed by hand as "report". Work by a person and
  // kinds not named above end as "agent".
  return kind === "work" && by !== "person" ? "report" : "agent";
}

/**
 * Builds the words for all turns and lets the caller pick one. The open titles appear in "early"
 * alone, so an empty list does no harm elsewhere.
 */
const wordsOf = (name: string, open: string): Record<Turn, [line: string, text: string]> => ({
  run: ["waits for you to press Run", `${name} does nothing on it until you press Run.`],
  early: ["waits for the rest of the task", `Not done yet: ${open}. You are asked about all of it then.`],
  answer: ["waits for your answer", `${name} has handed it to you.`],
  back: ["sent back", `${name} is at what you asked for. You are asked again after that.`],
  read: ["waits for you", "Its card in the conversation says what there is to look at."],
  land: ["ready to land", `Merge it yourself in the Code tab, or tell ${name} in the chat to land it.`],
  push: ["ready to push", `Nothing is asked of you here: ${name} pushes the branch.`],
  unpushed: ["the push failed", `Put that right, or tell ${name} how, and have it push again.`],
  report: [
    `${name}'s step`,
    `${name} has not reported this step. If it is finished, close it yourself: ${name} is told and goes on to the next step.`,
  ],
  agent: [`${name}'s step`, `${name} has not handed it in yet.`],
  app: ["the app runs it", "The app is running it; it moves on by itself."],
});

function StepWays({ run, step, view, left, agentName, onClose }: StepWaysProps) {
  const card = useRef<HTMLDivElement>(null);
  // Swaps the whole card for the question about ending the run. Keep it leads back to the same
  // card, since nothing has been sent by then.
  const [ending, setEnding] = useState(false);
  // The key carries the run's id, which keeps the answers of different runs apart. While busy is
  // set, every button that sends something is disabled.
  const { busy, error, send } = useAnswer(`bar-${run.id}`);
  useEsc(card, onClose, true);
  const turn = turnOf(run, step, view);
  // Asked again apart from the turn, because the reason for the failure is shown as a warning of
  // its own.
  const failed = failedPush(run, view);
  const ctxFor = useCtxFor();
  // Titles of the lanes with at least one step of open work; the empty array drops the others. If
  // lanes A and C have some and B has none, this is A and C, which the next line puts in quotes
  // and joins.
  const open = lanesOf(run, ctxFor(run)).flatMap(({ title, steps }) => (steps.some(isOpenWork) ? title : []));
  const [line, text] = wordsOf(agentName, listed(open.map((title) => `"${title}"`)))[turn];
  // Looks at the agent's other runs too, since approving may concern more than this one. Its said
  // is shown as a warning before the answer, and its read goes along with the approval.
  const along = alongWith(run, step.kind, useRunsOf(run.agent), ctxFor);
  // It asks something else as soon as the task goes on.
  const readFirst = useReadFirst([ending, step.id, turn, along.read, ...left].join("\n"), card);

  const button = (words: string, look: string, request: () => Promise<unknown>): ReactNode => (
    <button
      type="button"
      className={`btn ${look}`}
      disabled={busy}
      onClick={() =>
        send(async () => {
          // If the request is rejected, onClose is not reached, so the card stays open and the
          // person can try again.
          await request();
          onClose();
        })
      }
    >
      {words}
    </button>
  );
  // Stands in both cards, so a failed End run is told where it was pressed.
  const alert = error && <Wrong>{error}</Wrong>;

  // Comes after all hooks, which have to run in the same order whichever card is drawn.
  if (ending)
    return (
      <div className="run-card" role="alertdialog" aria-label="End this run" {...readFirst}>
        <strong>{step.name}</strong>
        <p>End this run? What is left ({left.join(", ")}) is set aside. This cannot be undone.</p>
        <div className="answers">
          {button("End run", "danger", () => qm.workflows.endRun(run.id))}
          <Button disabled={busy} onClick={() => setEnding(false)}>
            Keep it
          </Button>
        </div>
        {alert}
      </div>
    );
  // Several buttons can show at once, as not all hang on the turn. An optional work step of the
  // agent that waits for Run offers both Run and Skip; an approved step can be pushed in whatever
  // turn it is. End run is offered in each turn, but only leads to the question above.
  return (
    <div className="run-card" role="group" aria-label={`${step.name}: what you can do`} {...readFirst}>
      <header>
        <strong>{step.name}</strong>
        <small>{line}</small>
      </header>
      {failed && <p className="warning">{failed}</p>}
      <p>{text}</p>
      {(turn === "answer" || turn === "early") && along.said && <p className="warning">{along.said}</p>}
      {turn === "report" && asksYouButNever(step) && (
        <p className="warning">
          Its brief asks for your approval, but the step never asks you: press Mark done when you are satisfied.
        </p>
      )}
      <div className="answers">
        {turn === "run" && button("Run", "primary", () => qm.workflows.startStep(run.id, step.id))}
        {turn === "answer" && (
          <>
            {button(step.confirm ?? "Approve", "primary", () =>
              qm.workflows.approveStep(run.id, step.id, "approved", undefined, along.read),
            )}
            {button(step.reject ?? "Send back", "", () => qm.workflows.approveStep(run.id, step.id, "changes"))}
          </>
        )}
        {turn === "early" &&
          step.kind === "pr" &&
          button("Let it go now", "", () =>
            qm.workflows.approveStep(run.id, step.id, "approved", undefined, along.read),
          )}
        {(view.approved || turn === "unpushed") &&
          button("Tell the agent to push", "primary", () => qm.workflows.nudgePush(run.id))}
        {turn === "report" && button("Mark done", "primary", () => qm.workflows.closeStep(run.id, step.id))}
        {step.kind === "work" &&
          step.by !== "person" &&
          step.optional &&
          turn !== "answer" &&
          button("Skip", "", () => qm.workflows.skipStep(run.id, step.id))}
        <button type="button" className="at-end btn quiet last" disabled={busy} onClick={() => setEnding(true)}>
          End run…
        </button>
      </div>
      {alert}
    </div>
  );
}
