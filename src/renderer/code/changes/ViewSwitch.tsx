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

const COMMITS: ModeWords = {
  label: "Commits",
  short: "Commits",
  tip: "Every commit of this folder, with a line where the agent started",
};

interface ViewSwitchProps {
  mode: Mode;
  onChoose(mode: Mode): void;
  counts: Partial<Record<Mode, number>>;
  inPlace: boolean;
}

/** Chooses what the Changes view lists. */
export function ViewSwitch({ mode, onChoose, counts, inPlace }: ViewSwitchProps) {
  const modes: Mode[] = inPlace ? ["dirty", "history"] : ["branch", "dirty", "history"];
  return (
    <div className="seg view-switch" role="group" aria-label="What to show">
      {modes.map((id) => {
        const { label, short, tip } = inPlace && id === "history" ? COMMITS : WORDS[id];
        const count = counts[id];
        return (
          <button
            key={id}
            type="button"
            aria-pressed={id === mode}
            aria-label={count === undefined ? label : `${label} ${count}`}
            data-hint={count === undefined ? tip : `${tip} (${count})`}
            onClick={() => onChoose(id)}
          >
            <span className="full">{label}</span>
            <span className="short">{short}</span>
            {count !== undefined && <span className="count plain">{count}</span>}
          </button>
        );
      })}
    </div>
  );
}
