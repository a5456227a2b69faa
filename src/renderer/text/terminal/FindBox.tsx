/*
 * Searches the terminal's buffer as the person types and shows the current match as the terminal's
 * own selection. `search` reads the buffer anew and stores the matches; `step` only moves through
 * those stored, so later output is not found until the next search. Both end in `show`, which
 * selects and scrolls.
 */
import type { Terminal } from "@xterm/xterm";
import { useLayoutEffect, useRef, useState } from "react";
import { Field } from "../../ui/Controls";
import { IconButton } from "../../ui/Icons";
import { withKeyboard, writeOver } from "../../ui/keyboard";
import { findMatches, type Match, stepMatch } from "./findMatches";

interface FindBoxProps {
  term: Terminal;
  /** Changes whenever the person asks to find. */
  asked: number;
  onClose(): void;
}

/**
 * Covers the whole active buffer, scrollback included. A row that is missing becomes an empty
 * string, so that an index here stays the buffer row which `show` selects and scrolls to.
 */
function linesOf({ buffer: { active } }: Terminal): string[] {
  return Array.from({ length: active.length }, (_, row) => active.getLine(row)?.translateToString(true) ?? "");
}

/**
 * The old selection goes first, so that a search without a match leaves nothing marked.
 */
function show(term: Terminal, match: Match | undefined): void {
  term.clearSelection();
  if (!match) return;
  term.select(match.col, match.row, match.len);
  term.scrollToLine(Math.max(0, match.row - Math.floor(term.rows / 2)));
}

/** Finds text in everything the terminal still holds; the newest match comes first. */
export function FindBox({ term, asked, onClose }: FindBoxProps) {
  const [query, setQuery] = useState("");
  const [matchCase, setMatchCase] = useState(false);
  // `at` is -1 when there are no matches; otherwise it starts at the last one, the lowest in the
  // buffer.
  const [found, setFound] = useState<{ matches: Match[]; at: number }>({ matches: [], at: -1 });
  const field = useRef<HTMLInputElement>(null);
  const { matches, at } = found;

  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again, it takes the selection and the keyboard again
  useLayoutEffect(() => {
    const input = field.current!;
    // Must be read before `search`, which replaces the selection. One that spans lines is left
    // out, as the field holds a single line.
    const selection = term.getSelection().trim();
    if (selection && !selection.includes("\n")) {
      // It stands there at once: what is typed next takes its place.
      input.value = selection;
      search(selection, matchCase);
    }
    writeOver(input);
  }, [asked]);

  // Takes both values as arguments, since the state set here is only seen from the next render on.
  function search(text: string, exact: boolean): void {
    const all = findMatches(linesOf(term), text, exact);
    setQuery(text);
    setMatchCase(exact);
    setFound({ matches: all, at: all.length - 1 });
    show(term, all.at(-1));
  }

  function step(dir: 1 | -1): void {
    const next = stepMatch(matches.length, at, dir);
    setFound({ matches, at: next });
    show(term, matches[next]);
  }

  function close(): void {
    onClose();
    term.clearSelection();
  }

  return (
    <div ref={withKeyboard} className="across find-box" role="search">
      <Field
        ref={field}
        aria-label="Find in terminal"
        placeholder="Find"
        value={query}
        onChange={(text) => search(text, matchCase)}
        onKeyDown={(event) => {
          // Enter goes to the next match, Shift+Enter to the previous one. Other keys return early
          // and keep their normal effect, or nothing could be typed.
          if (event.key === "Enter") step(event.shiftKey ? -1 : 1);
          else if (event.key === "Escape") close();
          else return;
          event.preventDefault();
          event.stopPropagation();
        }}
      />
      <span className="note" role="status">
        {query && (matches.length ? `${at + 1} of ${matches.length}` : "No results")}
      </span>
      <button
        type="button"
        className="icon-btn small"
        aria-label="Match case"
        aria-pressed={matchCase}
        data-hint="Match case"
        onClick={() => search(query, !matchCase)}
      >
        Aa
      </button>
      <IconButton icon="chevron" className="small up" label="Previous match" onClick={() => step(-1)} />
      <IconButton icon="chevron" className="small" label="Next match" onClick={() => step(1)} />
      <IconButton icon="cross" className="small" label="Close find" onClick={close} />
    </div>
  );
}
