/*
 * Draws the entries of `offers.found` as a listbox and marks the one at index `at`. Moving the
 * mouse over another entry calls `choose`, and pressing a button on one passes it to `onPick`. No
 * selection is held here, so the highlight moves only when the caller hands in a new `at`.
 */
import { useEffect, useRef } from "react";
import { useOverBox } from "../../guard/Guarded";
import type { Suggestion } from "./suggest";
import type { Offers } from "./useOffers";

interface SuggestionsProps {
  offers: Offers;
  onPick(one: Suggestion): void;
}

export function Suggestions({ offers: { found, at, choose }, onPick }: SuggestionsProps) {
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another one is selected
  useEffect(() => {
    list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: "nearest" });
  }, [at, found]);
  // Hooks must run in the same order on every render, so this stands before the early return and
  // learns from its flag whether a list shows.
  useOverBox(list, found.length > 0);
  if (!found.length) return null;
  return (
    <div ref={list} className="suggestions" role="listbox" aria-label="Suggestions">
      {found.map((one, i) => (
        <div
          key={one.label}
          role="option"
          tabIndex={-1}
          aria-selected={i === at}
          onMouseMove={() => i !== at && choose(i)}
          onMouseDown={(event) => {
            // The editor keeps the keyboard.
            event.preventDefault();
            onPick(one);
          }}
        >
          <b className={`cut ${one.label.startsWith("/") ? "" : "path"}`}>
            <bdi>{one.label}</bdi>
          </b>
          {one.hint && <span className="text-quiet text-s fill cut hint">{one.hint}</span>}
          {one.tag && <span className={`at-end tag tag-${one.tag}`}>{one.tag}</span>}
        </div>
      ))}
    </div>
  );
}
