import type { StepState } from "../../../shared/workflows/steps";
import type { StepLine } from "../../state/runs/tallies";

const WORDS: Record<StepState, string> = {
  passed: "met",
  skipped: "skipped",
  failed: "failed",
  waiting: "waits for you",
  running: "in progress",
  pending: "not yet",
};

interface StepStripProps {
  lines: readonly StepLine[];
  /** The name of the picked step. */
  pick?: string;
  /** Without it the strip is only looked at. */
  onPick?(step: string | undefined): void;
}

/** A run's steps in their order, each in the colour of how it stands. */
export function StepStrip({ lines, pick, onPick }: StepStripProps) {
  return (
    <div className="step-strip" role="group" aria-label="Steps of this run">
      {lines.map(({ id, name, state, note }) => {
        const tip = `${name}: ${WORDS[state]}${note ? ` (${note})` : ""}`;
        if (!onPick) return <i key={id} className={state} data-hint={tip} />;
        return (
          <button
            key={id}
            type="button"
            className={state}
            aria-label={tip}
            aria-pressed={name === pick}
            data-hint={tip}
            onClick={() => onPick(name === pick ? undefined : name)}
          />
        );
      })}
    </div>
  );
}
