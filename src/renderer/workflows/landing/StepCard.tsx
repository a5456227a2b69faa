/*
 * Works out the card at the end of an agent's conversation and carries out its answers.
 * `BranchEnd` decides whether there can be one; `StepCard` joins the hold, the last check and the
 * time into a spec, and hands over to `MovedCard`, `MoveBranch` or `Findings`. The answers to
 * findings and holds run through `act`, which looks again afterwards, so what is drawn comes from
 * a new check and not from the answer itself. `useBranchCheck` drops its status while the agent
 * works and asks again once it is idle.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import { counted } from "../../../shared/words";
import type { BranchCheck, HeldMerge } from "../../../shared/workflows/landing";
import type { Here } from "../../chat/parts";
import { useClock } from "../../chat/useClock";
import { useAgent } from "../../state/agents";
import { useHold } from "../../state/workflows";
import { Button, SmallButton, Wrong } from "../../ui/Controls";
import { startClock, whileShown } from "../../ui/clock";
import { oneAtATime } from "../../ui/oneAtATime";
import { qm } from "../../ui/qm";
import { toast } from "../../ui/toasts";
import { useAttempt } from "../../ui/useAttempt";
import { LandingCard } from "./LandingCard";
import {
  asksOf,
  CLEAN_MS,
  pushOrMerge,
  type StepCardLine,
  type StepCardSpec,
  stepCardOf,
  unseenFindings,
} from "./landingCard";
import { MoveBranch, type MovedBranch } from "./MoveBranch";

const LOOK_MS = 5000;

/** What the agent's task says to its branch. */
function useBranchCheck(agentId: string, idle: boolean, held: boolean): [BranchCheck | undefined, () => void] {
  // Undefined before the first answer, while the agent works and after a check that failed; the
  // card then rests on the hold alone.
  const [status, setStatus] = useState<BranchCheck>();
  // Holds the current effect's `ask`, so the function returned below can stay the same one across
  // renders.
  const look = useRef(() => {});
  // biome-ignore lint/correctness/useExhaustiveDependencies: a hold that comes or goes is looked at anew
  useEffect(() => {
    // Without this the findings from before the turn would stay on the card while the agent may be
    // changing the branch.
    if (!idle) return setStatus(undefined);
    // An answer that arrives after the cleanup belongs to an earlier agent, turn or hold and must
    // not overwrite the newer status.
    let current = true;
    const ask = oneAtATime(async () => {
      const now = await qm.finishCheck(agentId).catch(() => undefined);
      if (current) setStatus(now);
    });
    look.current = () => void ask();
    look.current();
    const stops = [qm.onWorkflows(look.current), qm.onLanding(look.current)];
    stops.push(startClock(look.current, whileShown, LOOK_MS));
    return () => {
      current = false;
      for (const stop of stops) stop();
    };
  }, [agentId, idle, held]);
  return [status, useCallback(() => look.current(), [])];
}

/** Ends the conversation of an agent that has a branch of its own, or whose push git holds. */
export function BranchEnd(here: Here) {
  const branch = useAgent(here.agentId)?.branch;
  const held = useHold(here.agentId);
  // A hold the person declined counts as none: an agent with a branch can still get its card, one
  // without gets nothing.
  const hold = held?.declined ? undefined : held;
  return branch || hold ? <StepCard {...here} hold={hold} hasBranch={!!branch} /> : null;
}

function StepCard({ agentId, agentName, working, hold, hasBranch }: Here & { hold?: HeldMerge; hasBranch: boolean }) {
  const [status, look] = useBranchCheck(agentId, !working, !!hold);
  const [moved, setMoved] = useState<MovedBranch>();
  const merge = status?.merge ?? undefined;
  const audit = merge?.audit;
  const now = Date.now();
  // A clean audit is worth a card for `CLEAN_MS` from its time `t`. The clock is asked for while
  // this holds or an audit is running, since both the end of that span and the count of seconds
  // come with time alone. `now` is read once per render and handed down, so the parts agree on it.
  const fresh = audit?.state === "done" && audit.findings.length === 0 && now - audit.t < CLEAN_MS;
  useClock(audit?.state === "running" || fresh);

  // Stands ahead of the status, so that the way to undo stays on screen although the check that
  // follows the move may find nothing left to show. The hooks come before it because React needs
  // the same ones in each render.
  if (moved)
    return (
      <MovedCard
        agentId={agentId}
        agentName={agentName}
        moved={moved}
        onClose={(undone) => {
          setMoved(undefined);
          if (undone) look();
        }}
      />
    );
  const unrelated = status?.unrelated ? status : undefined;
  const what = hold?.merges ? "merge" : hold ? "push" : pushOrMerge(merge);
  const asks = asksOf(hold, merge, hasBranch);
  const spec = stepCardOf({ merge, held: !!hold, asks, working, unrelated, now });
  if (!spec) return null;
  if (unrelated)
    return (
      <MoveBranch
        agentId={agentId}
        agentName={agentName}
        branch={unrelated.branch}
        base={unrelated.base}
        title={spec.title}
        tag={spec.tag}
        onMoved={(result) => {
          setMoved(result);
          look();
        }}
      />
    );
  // What comes of an answer shows in the card as it is then; a refusal may have no card left to stand on.
  const act = (request: () => Promise<unknown>) => void request().catch(toast).then(look);
  // Findings are named by their place in one audit's list, so the head which that audit read goes
  // along with each request about them.
  const read = audit?.state === "done" ? audit.head : "";
  return (
    <Findings
      {...{ spec, now, agentName, what }}
      held={!!hold}
      onSeen={(which = unseenFindings(audit)) => act(() => qm.finishSeen(agentId, which, read))}
      onAdd={(index) => act(() => qm.finishAddToPlan(agentId, [index], read))}
      onAgain={() => act(() => qm.finishAudit(agentId))}
      onUndo={() => act(() => qm.finishUndoAside(agentId))}
      onNotYet={() => act(() => qm.landingDecline(agentId))}
      onAllow={() => act(async () => hold && qm.landingAllow(agentId, hold.head))}
      onAside={() =>
        act(async () => {
          // The hold goes first. If lifting it fails, the await throws, the step is not set aside
          // and `act` shows the failure.
          if (hold) await qm.landingAllow(agentId, hold.head);
          if (audit && audit.state !== "off") await qm.finishAside(agentId);
        })
      }
    />
  );
}

interface FindingsProps {
  spec: StepCardSpec;
  now: number;
  agentName: string;
  what: "push" | "merge";
  held: boolean;
  /** All of them when none is named. */
  onSeen(which?: number[]): void;
  onAdd(index: number): void;
  onAgain(): void;
  onNotYet(): void;
  onAllow(): void;
  onAside(): void;
  onUndo(): void;
}

/**
 * Two quiet kinds return early with a card of their own; the rest share one frame whose buttons
 * follow `actions`, apart from "Not yet", which goes with a hold.
 */
function Findings({ spec, now, agentName, what, held, ...on }: FindingsProps) {
  const { kind, tag, title, lines, more, actions, againLabel, since } = spec;
  // A new reason or finding changes this text and makes the answers wait for a reading. `since`
  // and `more` are left out, so seconds that count up don't start the wait over.
  const shown = [kind, title, ...lines.map(({ text }) => text)].join("\n");
  const button = (words: string, look: string, onClick: () => void, tip?: string) => (
    <button type="button" className={`btn ${look}`} title={tip} onClick={onClick}>
      {words}
    </button>
  );
  if (kind === "clean")
    return (
      <LandingCard quiet tone="ok" label={`${agentName}'s audit found nothing`} tag={tag} title={title} shown={shown} />
    );
  if (kind === "aside")
    return (
      <LandingCard
        quiet
        tone="bad"
        label={`${agentName}'s audit, set aside`}
        tag={tag}
        title={title}
        shown={shown}
        answers={button("Undo", "", on.onUndo)}
      />
    );
  const lifts = `lifts the hold and tells ${agentName} to ${what} again`;
  const asideTip = held
    ? `This ${lifts}. The step is recorded as not followed.`
    : `The step is recorded as not followed, and nothing it found holds the ${what}.`;
  return (
    <LandingCard
      label={kind === "hold" ? `${agentName}'s ${what} is held` : `${agentName}'s audit`}
      tag={tag}
      tone={kind === "failed" ? "bad" : kind === "running" ? "work" : "ask"}
      title={title}
      shown={shown}
      answers={
        <>
          {actions.allow && button("Let it merge", "primary", on.onAllow, `Tells ${agentName} to merge again.`)}
          {actions.seenAll && button("All seen, fine", "primary", () => on.onSeen())}
          {actions.again && againLabel && button(againLabel, actions.seenAll ? "" : "primary", on.onAgain)}
          {kind === "hold" && button("Not yet", "", on.onNotYet, `Tells ${agentName} not to ${what} yet.`)}
          {actions.aside && button("Set aside", "", on.onAside, asideTip)}
        </>
      }
    >
      {since !== undefined && (
        <p className="across" role="status">
          <progress aria-label="The audit is under way" />
          <span className="note">{Math.max(0, Math.floor((now - since) / 1000))} s</span>
          <span className="note"> The findings appear here.</span>
        </p>
      )}
      {lines.length > 0 && (
        <ul className="spaced branch-findings">
          {lines.map((line, i) => (
            <Line key={line.index ?? `reason ${i}`} line={line} onSeen={on.onSeen} onAdd={on.onAdd} />
          ))}
          {more > 0 && <li className="note">and {more} more</li>}
        </ul>
      )}
      {kind === "hold" && actions.aside && <p className="note">Set aside {lifts}, recorded as not followed.</p>}
    </LandingCard>
  );
}

function Line({ line, onSeen, onAdd }: { line: StepCardLine } & Pick<FindingsProps, "onSeen" | "onAdd">) {
  const { text, where, index, kind, files } = line;
  const [open, setOpen] = useState(false);
  // Compared with undefined, as the first finding has index 0 and a test for falsy would take it
  // for a reason of the hold, which has no buttons. It comes after `useState`, which must run in
  // each render.
  if (index === undefined) return <li>{text}</li>;
  return (
    <li className="finding">
      <div className="grow">
        {text}
        <p className="note">
          {where}
          {files.length > 1 && (
            <button type="button" className="btn link small" aria-expanded={open} onClick={() => setOpen(!open)}>
              {open ? "hide files" : "show files"}
            </button>
          )}
        </p>
        {open && <p className="note">{files.join(", ")}</p>}
      </div>
      <div className="firm answers">
        {kind === "out-of-scope" && (
          <SmallButton
            title="It belongs in the plan: later audits will not report it, and it counts as seen."
            onClick={() => onAdd(index)}
          >
            Add to plan
          </SmallButton>
        )}
        <SmallButton onClick={() => onSeen([index])}>Seen, fine</SmallButton>
      </div>
    </li>
  );
}

interface MovedProps {
  agentId: string;
  agentName: string;
  moved: MovedBranch;
  /**
   * True once the old branch is back, which makes `StepCard` look again; false merely puts the
   * card away.
   */
  onClose(undone: boolean): void;
}

/** The branch stands on its base now; the person can take that back. */
function MovedCard({ agentId, agentName, moved: { moved, base, already, backup, head }, onClose }: MovedProps) {
  const { busy, error, attempt } = useAttempt();
  // Empty when the base had none of them: 0 adds nothing, 1 gives "1 was already there.", 4 gives
  // "4 were already there."
  const were = already > 0 ? ` ${already} ${already === 1 ? "was" : "were"} already there.` : "";
  const undo = () =>
    attempt(async () => {
      // `backup` and `head` are those the move gave back. A refusal is thrown, so it skips
      // `onClose` and the card stays, with the message shown as for any other failure.
      const answer = await qm.finishMoveUndo(agentId, backup, head);
      if (!answer.ok) throw new Error(answer.message || "It could not be put back.");
      onClose(true);
    });
  return (
    <LandingCard
      label={`${agentName}'s branch was moved onto ${base}`}
      tag="MOVED"
      tone="ok"
      title={(moved > 0 ? `Moved ${counted(moved, "commit")} onto ${base}.` : `Started over from ${base}.`) + were}
      shown={head}
      busy={busy}
      answers={
        <>
          <Button disabled={busy} onClick={() => void undo()}>
            Undo (put the old branch back)
          </Button>
          <Button disabled={busy} onClick={() => onClose(false)}>
            Close
          </Button>
        </>
      }
    >
      <p>
        The branch now starts from {base}, so it can be landed. The old branch is kept as <code>{backup}</code> (delete
        it when you are sure).
      </p>
      <Wrong>{error}</Wrong>
    </LandingCard>
  );
}
