/*
 * Draws the slips around one message as a row of buttons, with at most one paper open beneath
 * them. The rulebook's refresh has a button and a paper of its own; the rest goes through notes,
 * which turns the start and the slips into titled lines. One piece of state, the key of the open
 * slip, serves both kinds.
 */
import { useState } from "react";
import { PixelIcon } from "../../pixel/PixelIcon";
import type { RowSlips } from "./slips";
import { notes, tokensOf } from "./slipWords";
import { useItemNames } from "./uses";
import "./slips.css";
import { Caret } from "../../ui/Icons";

/**
 * Stands for the rulebook's button in the same state that holds the keys of the notes.
 */
const RULEBOOK = "rulebook";

/** What the library did around a message. Each slip opens onto just what the agent was given. */
export function LibrarySlips({ refresh, ...around }: RowSlips) {
  const items = useItemNames();
  // Undefined while all are closed. Setting another key closes the one before, and the same key
  // again closes it.
  const [open, setOpen] = useState<string>();
  const toggle = (key: string) => setOpen(open === key ? undefined : key);
  const list = notes(around, items);
  // Looked up by key at each render, so a note that has gone takes its paper with it. The
  // rulebook's key normally finds no note here and has its own paper below.
  const opened = list.find(({ key }) => key === open);
  const names = refresh.map(({ id }) => items.get(id)?.name ?? id).join(", ");
  const sent = `The rulebook was sent with this message: ${names}`;
  // Comes after the hooks, and keeps an empty group out of the chat.
  if (list.length + refresh.length === 0) return null;
  return (
    <div className="wraps slips" role="group" aria-label="What the library did here">
      {refresh.length > 0 && (
        <button
          type="button"
          className="note slip sent"
          aria-label={sent}
          aria-expanded={open === RULEBOOK}
          data-hint={`${sent}. The agent decides ${refresh.length === 1 ? "if it applies" : "which apply"}.`}
          onClick={() => toggle(RULEBOOK)}
        >
          <PixelIcon name="book" />
          <b className="cut">Rulebook sent</b>
          <span className="cut">{names}</span>
          <Caret open={open === RULEBOOK} />
        </button>
      )}
      {list.map(({ key, icon, tone, title, says }) => (
        <button
          key={key}
          type="button"
          className="note slip"
          data-tone={tone}
          aria-expanded={open === key}
          onClick={() => toggle(key)}
        >
          <PixelIcon name={icon} />
          <b className="cut">{title}</b>
          <span className="cut">{says}</span>
        </button>
      ))}
      {open === RULEBOOK && (
        <div className="paper" role="group" aria-label="The rulebook sent with this message">
          <pre>{refresh.map(({ id, words }) => words ?? id).join("\n")}</pre>
          <small>
            Sent to keep the rules fresh. The agent decides which apply: it reads one, passes it over, or ignores it.
          </small>
        </div>
      )}
      {opened && (
        <div className="paper" role="group" aria-label={`${opened.title}, the words`}>
          <pre>{opened.words ?? opened.description}</pre>
          <small>
            {opened.words
              ? `about ${tokensOf(opened.words)} tokens, as the agent was given them`
              : "The agent read it from the rulebook it was given, when its work needed it."}
          </small>
        </div>
      )}
    </div>
  );
}
