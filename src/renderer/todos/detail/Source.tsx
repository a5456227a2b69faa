/*
 * Quotes the message behind a task, folded when long, with a button that opens it in the chat. The
 * excerpt is drawn as Markdown first, then its blocks are counted in the page to tell how many are
 * hidden.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { unwrapPasted } from "../../../shared/pasted";
import type { MessageLink } from "../../../shared/todos/board";
import { openMessage } from "../../state/agentActions";
import { Markdown } from "../../text/markdown/Markdown";
import { LinkButton } from "../../ui/Controls";

/** So many paragraphs of a message show at first. */
const FOLD = 3;

interface SourceProps {
  title: string;
  /** What the button says. */
  way: string;
  link: MessageLink;
}

/** The message that a task comes from, or was finished in. */
export function Source({ title, way, link }: SourceProps) {
  // An empty excerpt leaves out the quote, but the button stays.
  const { excerpt } = link;
  const quote = useRef<HTMLDivElement>(null);
  // Counted in a layout effect, so the fold button is there before the first paint.
  const [blocks, setBlocks] = useState(0);
  const [whole, setWhole] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has other blocks
  useLayoutEffect(() => setBlocks(quote.current?.querySelector(".md")?.childElementCount ?? 0), [excerpt]);
  // Five blocks give "Show the rest: 2 more"; three or fewer give zero or less, and no button.
  // Unfolding doesn't change the number, so "Show less" stays.
  const hidden = blocks - FOLD;
  return (
    <section className="came" aria-label={title}>
      <h4>{title}</h4>
      {excerpt && (
        <div ref={quote} className="cited" data-folded={!whole || undefined}>
          <Markdown text={unwrapPasted(excerpt)} />
          {hidden > 0 && (
            <LinkButton aria-expanded={whole} onClick={() => setWhole(!whole)}>
              {whole ? "Show less" : `Show the rest: ${hidden} more`}
            </LinkButton>
          )}
        </div>
      )}
      <span className="across line">
        <button type="button" className="btn small primary soft" onClick={() => void openMessage(link)}>
          {way} ↗
        </button>
        {excerpt.endsWith("…") && <span className="note">The rest is in the message</span>}
      </span>
    </section>
  );
}
