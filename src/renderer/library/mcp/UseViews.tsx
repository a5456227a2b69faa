/**
 * Draws three toggle buttons, each with its count, and reports the one that is pressed. It has no
 * state: the caller holds the view and hands in the counts and the hint.
 */
export type UseView = "use" | "rest" | "all";

/**
 * The order here is the order of the buttons.
 */
const VIEWS: readonly (readonly [UseView, string])[] = [
  ["use", "Called in 30 days"],
  ["rest", "Not called"],
  ["all", "All"],
];

interface UseViewsProps {
  view: UseView;
  counts: Readonly<Record<UseView, number>>;
  tip: string;
  onChange(view: UseView): void;
}

/** What a list shows: what was called of late, what wasn't, or all. */
export const UseViews = ({ view, counts, tip, onChange }: UseViewsProps) => (
  <div className="ruled shelf-views" role="group" aria-label="Show" data-hint={tip}>
    {VIEWS.map(([value, label]) => (
      <button
        key={value}
        type="button"
        className="filter"
        aria-pressed={value === view}
        onClick={() => onChange(value)}
      >
        {label} <b>{counts[value]}</b>
      </button>
    ))}
  </div>
);
