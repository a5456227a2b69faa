import { memo, useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { grouped } from "../../../shared/amounts";
import { whenNear } from "../near";
import { CodeBlock } from "./CodeBlock";
import { onReplyClick } from "./clicks";
import { decorate } from "./decorate";
import { fill, piecesOf, UNDRAWN } from "./fill";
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

function Reply({ text, agentId = "", folder, reply }: MarkdownProps) {
  const box = useRef<HTMLDivElement>(null);
  const drawn = useRef(UNDRAWN);
  const [blocks, setBlocks] = useState(UNDRAWN.blocks);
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
    const all = piecesOf(box.current!).map((piece) => whenNear(piece, () => decorate(piece, agentId, folder)));
    return () => {
      for (const callOff of all) callOff();
    };
  }, [html, agentId, folder]);

  const onClick = (event: React.MouseEvent<HTMLElement>) => onReplyClick(event, agentId, folder);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: links in it take the keyboard themselves
    <div ref={box} className="md" onClick={onClick} onAuxClick={(event) => event.button === 1 && onClick(event)}>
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
