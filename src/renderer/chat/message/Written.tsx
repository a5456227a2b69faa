import { Fragment, type ReactNode, useContext } from "react";
import { findTodoRefs } from "../../text/todos/refs";
import { TodoLink } from "../../text/todos/TodoLink";
import { AgentIdContext, followLink, linkHint } from "../../ui/links";
import { Markdown } from "../cards";
import { liveMarks } from "../composer/liveMarks";
import { highlight } from "./highlight";
import { splitFenced } from "./read";

/** The tasks that a text names, as marks. */
function withTodos(text: string): ReactNode[] {
  const parts: ReactNode[] = [];
  let from = 0;
  for (const { id, start, end } of findTodoRefs(text)) {
    parts.push(text.slice(from, start), <TodoLink key={start} id={id} />);
    from = end;
  }
  return [...parts, text.slice(from)];
}

/** Commands and files tinted as the message box tints them. */
const tinted = (text: string): ReactNode[] =>
  highlight(text).map(({ kind, text }, i) =>
    kind === "plain" ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces of a text that never changes
      <Fragment key={i}>{withTodos(text)}</Fragment>
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces of a text that never changes
      <span key={i} className={`tok-${kind}`}>
        {text}
      </span>
    ),
  );

const ADDRESS = /https?:\/\/[^\s<>"')\]]*[^\s<>"')\].,;:!?]/g;

function WithLinks({ text }: { text: string }) {
  const agentId = useContext(AgentIdContext);
  const parts: ReactNode[] = [];
  let end = 0;
  for (const { 0: url, index } of text.matchAll(ADDRESS)) {
    parts.push(<Fragment key={end}>{tinted(text.slice(end, index))}</Fragment>);
    parts.push(
      <a
        key={`${index} ${url}`}
        href={url}
        title={linkHint(url, agentId)}
        onClick={(event) => {
          event.preventDefault();
          followLink(url, event, agentId);
        }}
      >
        {url}
      </a>,
    );
    end = index + url.length;
  }
  parts.push(<Fragment key={end}>{tinted(text.slice(end))}</Fragment>);
  return parts;
}

/** Every sign stays, with the Markdown that the message box draws on a line while it is written. */
function Marked({ text }: { text: string }) {
  const parts: ReactNode[] = [];
  let end = 0;
  for (const { from, to, kind } of liveMarks(text, { from: 0, to: text.length })) {
    // A whole line's look: what seems to be a heading may be a comment in code.
    if (from === to) continue;
    const words = text.slice(from, to);
    parts.push(
      <WithLinks key={`-${from}`} text={text.slice(end, from)} />,
      <span key={from} className={`lm-${kind}`}>
        {kind === "code" ? words : <WithLinks text={words} />}
      </span>,
    );
    end = to;
  }
  return (
    <div className="plain" data-typed>
      {parts}
      <WithLinks text={text.slice(end)} />
    </div>
  );
}

/** Words as the person wrote them; only a fenced block is drawn as what it holds. */
export function Written({ text, agentId }: { text: string; agentId: string }) {
  return splitFenced(text).map(({ fenced, text }, i) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: pieces of a text that never changes
    fenced ? <Markdown key={i} text={text} agentId={agentId} /> : <Marked key={i} text={text} />,
  );
}
