/*
 * Draws the switch between a branch's changes, its uncommitted files and its commits, and reports
 * a choice to the caller, which holds the current mode.
 */
import { shortCount } from "../../../shared/amounts";
import { type Choice, Segments } from "../../ui/Controls";

/**
 * Also decides which request reads the two sides of a diff.
 */
export type Mode = "branch" | "dirty" | "history";

interface ModeWords {
  label: string;
  /** For a narrow column. */
  short: string;
  tip: string;
}

const WORDS: Readonly<Record<Mode, ModeWords>> = {
  branch: { label: "Branch", short: "Branch", tip: "What this branch changes compared with its base" },
  dirty: {
    label: "Uncommitted",
    short: "Pending",
    tip: "Changes in the worktree that are not committed yet",
  },
  history: { label: "History", short: "History", tip: "The branch's commits" },
};

/**
 * Takes the place of the history words for an agent in place.
 */
const COMMITS: ModeWords = {
  label: "Commits",
  short: "Commits",
  tip: "Every commit of this folder, with a line where the agent started",
};

interface ViewSwitchProps {
  mode: Mode;
  onChoose(mode: Mode): void;
  /**
   * A mode without a number gets no badge.
   */
  counts: Partial<Record<Mode, number>>;
  inPlace: boolean;
}

/** Chooses what the Changes view lists. */
export function ViewSwitch({ mode, onChoose, counts, inPlace }: ViewSwitchProps) {
  // In place there is no comparison with a base to offer, so two choices remain.
  const modes: Mode[] = inPlace ? ["dirty", "history"] : ["branch", "dirty", "history"];
  const choices = modes.map((value): Choice<Mode> => {
    const { label, short, tip } = inPlace && value === "history" ? COMMITS : WORDS[value];
    // Only undefined hides the number: 0 still shows, and 3 makes the name "Uncommitted 3". From
    // 100 on the badge gets the wide class.
    const count = counts[value];
    return {
      value,
      name: count === undefined ? label : `${label} ${count}`,
      hint: count === undefined ? tip : `${tip} (${count})`,
      label: (
        <>
          <span className="full">{label}</span>
          <span className="short">{short}</span>
          {count !== undefined && (
            <span className={`count plain${count > 99 ? " wide" : ""}`}>{shortCount(count)}</span>
          )}
        </>
      ),
    };
  });
  return <Segments className="view-switch" label="What to show" value={mode} choices={choices} onChange={onChoose} />;
}
