// What the person reads before they answer a card: nobody may take its beginning for all of it.

import { Fragment, type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import { grouped } from "../../shared/amounts";
import { counted } from "../../shared/words";
import { CommandText } from "../ui/CommandText";
import { SmallButton } from "../ui/Controls";
import { listen, onResize, together } from "../ui/together";

/** More than that is drawn only when it is asked for: a call may carry a whole file. */
const AT_ONCE = 50_000;
/** So many blanks in a row push what follows them out of sight. */
const MANY_BLANKS = 100;

/** What keeps the rest out of sight in words, or undefined where a run of blanks does no harm. */
function blanksIn(run: string): string | undefined {
  const empty = run.split("\n").length - 2;
  if (empty > 1) return counted(empty, "empty line");
  return run.length >= MANY_BLANKS ? counted(run.length, "blank") : undefined;
}

/** A command, or anything else as it is, without the emptiness that would hide its end. */
export function Written({ text }: { text: string }) {
  const [drawn, setDrawn] = useState(AT_ONCE);
  const left = text.length - drawn;
  return (
    <>
      {text
        .slice(0, drawn)
        .split(/([\s\u2800]{3,})/)
        .map((part, at) => {
          const blanks = at % 2 ? blanksIn(part) : undefined;
          const key = `${at}`;
          if (!blanks) return at % 2 ? part : <CommandText key={key} text={part} />;
          return (
            <Fragment key={key}>
              {"\n"}
              <i data-aside>{blanks}</i>
              {`\n${part.slice(part.lastIndexOf("\n") + 1).slice(0, MANY_BLANKS)}`}
            </Fragment>
          );
        })}
      {left > 0 && (
        <SmallButton onClick={() => setDrawn(text.length)}>Show the other {grouped(left)} characters</SmallButton>
      )}
    </>
  );
}

const textOf = (card: Element) => card.querySelector<HTMLElement>(":scope > .detail");
/** A page further down begins with the end of the last one. */
const LINES_KEPT_PX = 40;

/** How many lines of what a card says lie out of sight, below or behind its answers. */
function useLinesBelow(answers: RefObject<HTMLElement | null>): [lines: number, readOn: () => void] {
  const [lines, setLines] = useState(0);
  useEffect(() => {
    const bar = answers.current!;
    const card = bar.parentElement!;
    const count = () => {
      const text = textOf(card);
      if (!text) return setLines(0);
      const inside = text.scrollHeight - text.scrollTop - text.clientHeight;
      const behind = text.getBoundingClientRect().bottom - bar.getBoundingClientRect().top;
      const line = Number.parseFloat(getComputedStyle(text).lineHeight) || 20;
      setLines(Math.round((inside + Math.max(0, behind)) / line));
    };
    const words = new MutationObserver(count);
    words.observe(card, { childList: true, subtree: true, characterData: true });
    count();
    return together(onResize(count, card), () => words.disconnect(), listen(card, "scroll", count, true));
  }, [answers]);
  const readOn = () => {
    const card = answers.current!.parentElement!;
    const text = textOf(card)!;
    const top = text.clientHeight - LINES_KEPT_PX;
    text.scrollBy({ top });
    card.scrollBy({ top });
  };
  return [lines, readOn];
}

/** The answers to a card. As long as something above them is still to be read, they say so. */
export function Answers({ many, children }: { many?: boolean; children: ReactNode }) {
  const ref = useRef<HTMLDivElement>(null);
  const [lines, readOn] = useLinesBelow(ref);
  // Once there, it keeps its place: no answer moves under the pointer.
  const wasLong = useRef(false);
  wasLong.current ||= lines > 0;
  return (
    <div ref={ref} className={`answers ${many ? "many" : ""}`}>
      {wasLong.current && (
        <button type="button" className={`read-on ${lines ? "" : "read"}`} onClick={readOn}>
          {lines ? `↓ ${counted(lines, "more line")} to read` : "Read to the end"}
        </button>
      )}
      {children}
    </div>
  );
}
