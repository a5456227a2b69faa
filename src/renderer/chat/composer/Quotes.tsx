/*
 * Lists the quotes attached to a message, each with its text, a button to take it off and a field
 * for a note. It keeps no state of its own: removals and keystrokes go to the box under the
 * quote's id, and the quotes prop has to bring the result back.
 */
import { OutlineIcon } from "../../ui/Icons";
import { QuotedText, QuoteMark } from "../message/QuoteCard";
import type { Box, BoxQuote } from "./box";

interface QuotesProps {
  box: Box;
  quotes: readonly BoxQuote[];
  /** The word about one is written. */
  onDone(): void;
}

/** What the person quoted from the conversation, each with room for a word about it. */
export function Quotes({ box, quotes, onDone }: QuotesProps) {
  // Without quotes there is no labelled empty list either.
  if (!quotes.length) return null;
  return (
    <ul className="spaced quotes" aria-label="Quoted from the conversation">
      {quotes.map(({ id, text, note }) => (
        <li key={id} className="quote-card">
          <div className="across card-label">
            <QuoteMark /> Quote
            <button
              type="button"
              className="at-end take-off"
              aria-label="Remove this quote"
              title="Take this quote off the message"
              onClick={() => box.unquote(id)}
            >
              <OutlineIcon name="cross" size={10} />
            </button>
          </div>
          <QuotedText text={text}>{text}</QuotedText>
          <textarea
            rows={1}
            value={note}
            placeholder="What about this?"
            aria-label="What to do about this quote"
            onChange={(event) => box.noteOn(id, event.target.value)}
            onKeyDown={(event) => {
              // Shift+Enter is left to the textarea, which starts a new line.
              if (event.key !== "Enter" || event.shiftKey) return;
              // Without this, the Enter that finishes the note would also add a line break to it.
              event.preventDefault();
              onDone();
            }}
          />
        </li>
      ))}
    </ul>
  );
}
