/*
 * Draws a quote as a card: a label, the quoted words and, when there is one, a note under them.
 * The caller's render turns both strings into nodes, while the plain quote goes along only to be
 * measured.
 */
import { type ReactNode, useState } from "react";

/** A small pair of quotation marks. */
export const QuoteMark = () => (
  <svg className="quote-mark" width="10" height="8" viewBox="0 0 10 8" fill="currentColor" aria-hidden="true">
    <path d="M0 8V4.500C0 2 1.300.400 3.800 0v1.600C2.600 2 2.100 2.700 2.100 3.700H4V8zM5.800 8V4.500c0-2.500 1.300-4.100 3.800-4.500v1.600C8.400 2 7.900 2.700 7.900 3.700H10V8z" />
  </svg>
);

const LINES = 3;
const CHARS = 150;

/** Quoted words, folded to their first lines when they are long. */
export function QuotedText({ text, children }: { text: string; children: ReactNode }) {
  const [open, setOpen] = useState(false);
  // Three lines and 150 characters still stand whole; a fourth line or a 151st character folds
  // them. "a\nb\nc\nd" splits into 4 parts, so it folds though it is short.
  const long = text.split("\n").length > LINES || text.length > CHARS;
  if (!long) return <blockquote>{children}</blockquote>;
  // Marking words with the mouse ends in a click, too: the quote turns only when no selection is
  // left open.
  return (
    <>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the button under it does the same from the keyboard */}
      <blockquote
        className={open ? "" : "cut-lines"}
        title={open ? "Fold" : "Show all"}
        onClick={() => getSelection()?.isCollapsed !== false && setOpen(!open)}
      >
        {children}
      </blockquote>
      <button type="button" className="btn link fold" aria-expanded={open} onClick={() => setOpen(!open)}>
        {open ? "Show less" : "Show more"}
      </button>
    </>
  );
}

export function QuoteCard({ quote, note, render }: { quote: string; note: string; render(words: string): ReactNode }) {
  return (
    <div className="quote-card">
      <div className="across card-label">
        <QuoteMark /> Quote
      </div>
      <QuotedText text={quote}>{render(quote)}</QuotedText>
      {note && <div className="quote-note">{render(note)}</div>}
    </div>
  );
}
