/*
 * Shows a notice about a leftover branch in one of three states: in use, asking before deletion,
 * or offering reuse and removal. It holds no state of its own: the parent keeps `sure` and `busy`,
 * and clicks go back through `onAsk` and `onChoose`. The words about lost work and the reason
 * against reuse are both worked out from `left` on each render.
 */
import { useEffect, useRef } from "react";
import type { LeftoverChoice, LeftoverInUse } from "../../shared/agents";
import { SmallButton, SmallDangerButton, SmallMainButton } from "../ui/Controls";
import { whyNotReused, workIn } from "./rules";

interface LeftoverNoticeProps {
  left: LeftoverInUse;
  busy: boolean;
  /** The person is asked whether the work may go. */
  sure: boolean;
  /**
   * True brings up the question before deletion, false returns to the first pair of buttons.
   */
  onAsk(sure: boolean): void;
  onChoose(choice: LeftoverChoice): void;
}

/** An earlier agent of the same name left a branch or a folder: what is to become of it. */
export function LeftoverNotice({ left, busy, sure, onAsk, onChoose }: LeftoverNoticeProps) {
  const { branch, inUse } = left;
  const notice = useRef<HTMLDivElement>(null);
  // An empty list also decides the path of removal: with nothing to lose, the button calls
  // `onChoose("replace")` straight away, otherwise it goes through `onAsk(true)` first.
  const work = workIn(left);
  const why = whyNotReused(left);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is new has to be seen
  useEffect(() => {
    // With "nearest" the form does not move when the notice is already fully in view.
    notice.current?.scrollIntoView({ block: "nearest" });
  }, [sure, branch]);

  return (
    <div ref={notice} className="stack leftover" role="alert" aria-label="Left over from an earlier agent">
      <span className="pill ask">{inUse ? "In use" : "Left over"}</span>
      {inUse ? (
        <p>
          <strong>{branch}</strong> is still used by {inUse}. Pick another name.
        </p>
      ) : sure ? (
        <>
          <p>
            This deletes {branch}
            {work.length > 0 && ` with ${work.join(" and ")}`}. It cannot be undone for the uncommitted files.
          </p>
          <div className="gap-s choices">
            <SmallDangerButton disabled={busy} onClick={() => onChoose("replace")}>
              Delete it and hire
            </SmallDangerButton>
            <SmallButton onClick={() => onAsk(false)}>Keep it</SmallButton>
          </div>
        </>
      ) : (
        <>
          <p>
            <strong>{branch}</strong> is left over from an earlier agent
            {work.length > 0 ? `: ${work.join(", ")}.` : ". There is no work in it."}
          </p>
          <div className="gap-s choices">
            <SmallMainButton
              disabled={busy || why !== ""}
              title={why || `Hire onto ${branch}, with the work in it`}
              onClick={() => onChoose("reuse")}
            >
              Hire on it
            </SmallMainButton>
            <SmallButton disabled={busy} onClick={() => (work.length > 0 ? onAsk(true) : onChoose("replace"))}>
              Remove it and hire
            </SmallButton>
          </div>
        </>
      )}
    </div>
  );
}
