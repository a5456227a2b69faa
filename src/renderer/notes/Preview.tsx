/*
 * Draws a note's Markdown with checkboxes that can be pressed. A press is traced back to its line
 * of the text, and the text with that line ticked goes out through `onChange`.
 */
import { type MouseEvent, useEffect, useRef } from "react";
import { tickLine } from "../../shared/notes/edits";
import { boxLines } from "../text/markdown/boxLines";
import { Markdown } from "../text/markdown/Markdown";
import { tokensOf } from "../text/markdown/parse";

const BOX = 'input[type="checkbox"]';

/** The note drawn in full; its boxes can be ticked. */
export function Preview({ text, onChange }: { text: string; onChange(text: string): void }) {
  const page = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const drawn = page.current!;
    const enable = () => {
      for (const box of drawn.querySelectorAll<HTMLInputElement>(`${BOX}:disabled`)) box.disabled = false;
    };
    enable();
    // Boxes drawn later come disabled too. Only added and removed nodes are watched, so enabling a
    // box doesn't call this again.
    const observer = new MutationObserver(enable);
    observer.observe(drawn, { childList: true, subtree: true });
    return () => observer.disconnect();
  }, []);

  const onClick = (event: MouseEvent) => {
    const box = event.target as Element;
    if (!box.matches(BOX)) return;
    // It is drawn anew from the text.
    event.preventDefault();
    // Boxes and lines are paired by order alone: the third box on the page takes the third entry.
    const line = boxLines(tokensOf(text))[[...page.current!.querySelectorAll(BOX)].indexOf(box)];
    if (line !== undefined) onChange(tickLine(text, line));
  };
  return (
    <div ref={page} className="notes-preview" onClickCapture={onClick}>
      <Markdown text={text} />
    </div>
  );
}
