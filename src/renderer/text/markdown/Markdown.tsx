import { memo, useEffect, useLayoutEffect, useRef, useState } from "react";
import { whenNear } from "../near";
import { nodesOf } from "./clean";
import { onReplyClick } from "./clicks";
import { decorate } from "./decorate";
import { LONGEST, lacksMath, loadMath, replyHtml } from "./parse";
import "./markdown.css";
import "./code.css";

export interface MarkdownProps {
  text: string;
  /** Whose files and pages its links open; none where there is no agent. */
  agentId?: string;
}

interface Drawn {
  markup: string;
  node: ChildNode;
}

/** Puts the HTML into the box, but leaves what stands there already: a reply that grows is only added to. */
function fill(box: HTMLElement, html: string, before: readonly Drawn[]): Drawn[] {
  const next = [...nodesOf(html).childNodes].map((node) => ({
    markup: node instanceof Element ? node.outerHTML : (node.nodeValue ?? ""),
    node,
  }));
  const differs = next.findIndex(({ markup }, i) => markup !== before[i]?.markup || before[i].node.parentNode !== box);
  const kept = before.slice(0, differs < 0 ? next.length : differs);
  const last = kept.at(-1)?.node ?? null;
  while (box.lastChild !== last) box.lastChild!.remove();
  const added = next.slice(kept.length);
  box.append(...added.map(({ node }) => node));
  return [...kept, ...added];
}

function Reply({ text, agentId = "" }: MarkdownProps) {
  const box = useRef<HTMLDivElement>(null);
  const drawn = useRef<Drawn[]>([]);
  const [, setMath] = useState(false);
  const html = replyHtml(text);

  useEffect(() => {
    if (lacksMath(text))
      loadMath().then(
        () => setMath(true),
        () => {},
      );
  }, [text]);

  useLayoutEffect(() => {
    drawn.current = fill(box.current!, html, drawn.current);
  }, [html]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: new HTML is decorated anew
  useEffect(() => {
    const element = box.current!;
    return whenNear(element, () => decorate(element, agentId));
  }, [html, agentId]);

  const onClick = (event: React.MouseEvent<HTMLElement>) => onReplyClick(event, agentId);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: links in it take the keyboard themselves
    <div ref={box} className="md" onClick={onClick} onAuxClick={(event) => event.button === 1 && onClick(event)} />
  );
}

const SHOWN = 20_000;

/** A text too long to be a reply: as it stands, its head first. */
function Plain({ text }: { text: string }) {
  const [whole, setWhole] = useState(false);
  return (
    <div className="md">
      <div className="md-plain">{whole ? text : text.slice(0, SHOWN)}</div>
      <button type="button" className="more-btn" onClick={() => setWhole(!whole)}>
        {whole ? "Show less" : `Show all ${text.length.toLocaleString("en")} characters`}
      </button>
    </div>
  );
}

/** A text in Markdown, sanitized. */
export const Markdown = memo(function Markdown({ text, agentId }: MarkdownProps) {
  return text.length > LONGEST ? <Plain text={text} /> : <Reply text={text} agentId={agentId} />;
});
