import { memo, useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { grouped } from "../../../shared/amounts";
import { whenNear } from "../near";
import { type Block, goOn, takeBlocks } from "./blocks";
import { CodeBlock } from "./CodeBlock";
import { nodesOf } from "./clean";
import { onReplyClick } from "./clicks";
import { decorate, decorateCode, plainCode } from "./decorate";
import { LONGEST, lacksMath, loadMath, replyHtml } from "./parse";
import "./markdown.css";
import "./code.css";

export interface MarkdownProps {
  text: string;
  /** Whose files and pages its links open; none where there is no agent. */
  agentId?: string;
  /** Where the file lies that it is the text of: its pictures and links are seen from there. */
  folder?: string;
  /** Its id in the conversation, when it is a reply in one. */
  reply?: string;
}

interface Drawn {
  parts: readonly { markup: string; node: ChildNode }[];
  blocks: readonly Block[];
}

/** From here on it is longer than a few screens. */
const LONG = 10_000;
const NO_BLOCKS: readonly Block[] = [];

/** Puts the HTML into the box, but leaves what stands there already: a reply that grows is only added to. */
function fill(box: HTMLElement, html: string, text: string, before: Drawn): Drawn {
  const root = nodesOf(html);
  const markups = [...root.childNodes].map((node) =>
    node instanceof Element ? node.outerHTML : (node.nodeValue ?? ""),
  );
  const found = takeBlocks(root, text);
  const differs = markups.findIndex((markup, i) => {
    const part = before.parts[i];
    return markup !== part?.markup || part.node.parentNode !== box;
  });
  const kept = before.parts.slice(0, differs < 0 ? markups.length : differs);
  for (const _part of kept) root.firstChild!.remove();
  const last = kept.at(-1)?.node ?? null;
  while (box.lastChild !== last) box.lastChild!.remove();
  const blocks = found.length ? found.map((block) => goOn(block, before.blocks, root)) : NO_BLOCKS;
  const added = [...root.childNodes].map((node, i) => ({ markup: markups[kept.length + i]!, node }));
  box.append(root);
  return { parts: [...kept, ...added], blocks };
}

function Reply({ text, agentId = "", folder, reply }: MarkdownProps) {
  const box = useRef<HTMLDivElement>(null);
  const drawn = useRef<Drawn>({ parts: [], blocks: NO_BLOCKS });
  const [blocks, setBlocks] = useState(NO_BLOCKS);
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
    drawn.current = fill(box.current!, html, text, drawn.current);
    setBlocks(drawn.current.blocks);
  }, [html, text]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: new HTML is decorated anew
  useEffect(() => {
    const element = box.current!;
    const all = [whenNear(element, () => decorate(element, agentId, folder))];
    // A long reply has more code than anybody sees at once.
    for (const block of plainCode(element)) all.push(whenNear(block, () => decorateCode(block)));
    return () => {
      for (const callOff of all) callOff();
    };
  }, [html, agentId, folder]);

  const onClick = (event: React.MouseEvent<HTMLElement>) => onReplyClick(event, agentId, folder);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: links in it take the keyboard themselves
    <div
      ref={box}
      className={text.length > LONG ? "md long" : "md"}
      onClick={onClick}
      onAuxClick={(event) => event.button === 1 && onClick(event)}
    >
      {blocks.map(({ View, key, holder, pre, text, closed }) =>
        createPortal(
          <View
            text={text}
            closed={closed}
            agentId={agentId}
            reply={reply}
            place={reply === undefined ? undefined : `${reply}/${key}`}
            code={<CodeBlock pre={pre} />}
          />,
          holder,
          key,
        ),
      )}
    </div>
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
        {whole ? "Show less" : `Show all ${grouped(text.length)} characters`}
      </button>
    </div>
  );
}

/** A text in Markdown, sanitized. */
export const Markdown = memo(function Markdown(props: MarkdownProps) {
  return props.text.length > LONGEST ? <Plain text={props.text} /> : <Reply {...props} />;
});
