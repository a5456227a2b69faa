import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { Field } from "../../ui/Controls";
import { IconButton } from "../../ui/Icons";
import { writeOver } from "../../ui/keyboard";
import { findIn } from "./search";
import { markRanges } from "./wordMarks";

interface SearchBarProps {
  query: string;
  /** What the drawn rows are searched for: a moment behind the query. */
  searched: string;
  onQuery(query: string): void;
  onClose(): void;
  /** What is searched, and the rows drawn in it: others are searched anew. */
  flow: RefObject<HTMLElement | null>;
  rows: unknown;
  visible: boolean;
  /** A match is brought into sight. */
  onMatch(): void;
  /** Changes when the field is asked for again. */
  focusTick: number;
}

export function SearchBar(props: SearchBarProps) {
  const { query, searched, onQuery, onClose, flow, rows, visible, onMatch, focusTick } = props;
  const field = useRef<HTMLInputElement>(null);
  const [hits, setHits] = useState<readonly Range[]>([]);
  const [at, setAt] = useState(-1);
  const before = useRef("");
  const shown = useRef<Range>(undefined);
  const show = useRef(onMatch);
  show.current = onMatch;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another wish gives it the keyboard again
  useLayoutEffect(() => writeOver(field.current), [focusTick]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows are searched anew
  useEffect(() => {
    const found = visible && flow.current ? findIn(flow.current, searched) : [];
    setHits(found);
    // Other words begin at the newest match.
    const goesOn = before.current === searched;
    before.current = searched;
    setAt((at) => (goesOn && at >= 0 && at < found.length ? at : found.length - 1));
    return markRanges("find", found);
  }, [searched, rows, visible, flow]);
  useEffect(() => {
    const hit = hits[at];
    if (!hit) return;
    const { startContainer, startOffset } = hit;
    // A new row searches anew, and must not pull the reader back to a match they saw.
    const seen = shown.current?.startContainer === startContainer && shown.current.startOffset === startOffset;
    shown.current = hit;
    if (!seen) {
      show.current();
      startContainer.parentElement?.scrollIntoView({ block: "center" });
    }
    return markRanges("find-current", [hit], 1);
  }, [hits, at]);

  const step = (by: number) => hits.length && setAt((at + by + hits.length) % hits.length);
  const count = hits.length ? `${at + 1} of ${hits.length}` : "No matches";
  return (
    <search className="across chat-tools">
      <Field
        ref={field}
        className="grow"
        placeholder="Search this conversation…"
        aria-label="Search this conversation"
        value={query}
        onChange={onQuery}
        onKeyDown={(event) => {
          if (event.key === "Escape") {
            event.preventDefault();
            event.stopPropagation();
            onClose();
          } else if (event.key === "Enter") {
            event.preventDefault();
            step(event.shiftKey ? 1 : -1);
          }
        }}
      />
      <span className="text-s text-quiet chat-count" aria-live="polite">
        {searched && count}
      </span>
      <button
        type="button"
        className="lifts chat-step"
        aria-label="Previous match"
        title="Previous (older) match: Enter"
        disabled={!hits.length}
        onClick={() => step(-1)}
      >
        ↑
      </button>
      <button
        type="button"
        className="lifts chat-step"
        aria-label="Next match"
        title="Next (newer) match: Shift+Enter"
        disabled={!hits.length}
        onClick={() => step(1)}
      >
        ↓
      </button>
      <IconButton icon="cross" label="Close" onClick={onClose} />
    </search>
  );
}
