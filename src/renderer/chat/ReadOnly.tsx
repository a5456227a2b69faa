import { useMemo, useRef, useState } from "react";
import type { ChatItem } from "../../shared/chat";
import { useAskedCalls } from "../state/held";
import { AgentIdContext } from "../ui/links";
import { Lightbox, type PictureSet } from "./cards";
import { rowKeeper } from "./keepRows";
import { chunker, newest } from "./log/chunks";
import { Rows } from "./log/Rows";
import { pressInRows } from "./log/rowKeys";
import { useFollow } from "./log/useFollow";
import { foldRows } from "./parts";
import { toRows } from "./rows";
import "./chat.css";

/** So many rows are drawn, and as many more each time. */
const PAGE = 60;

interface ReadOnlyProps {
  items: readonly ChatItem[];
  /** Names the conversation. */
  label: string;
  /** In whose folder the files lie. */
  agentId: string;
  /** Who speaks in it. */
  name: string;
  busy: boolean;
  /** They wait for the person. */
  asks: boolean;
  /** What is said while there is nothing. */
  empty: string;
  /** What goes on now. */
  live?: string;
}

/** A conversation that is only read, drawn as in an agent's own chat. */
export function ReadOnly({ items, label, agentId, name, busy, asks, empty, live }: ReadOnlyProps) {
  const [shown, setShown] = useState(PAGE);
  const [picture, setPicture] = useState<{ src: string; set?: PictureSet }>();
  const log = useRef<HTMLDivElement>(null);
  const flow = useRef<HTMLDivElement>(null);
  const [{ keep, cut }] = useState(() => ({ keep: rowKeeper(), cut: chunker() }));
  const asked = useAskedCalls();
  const rows = useMemo(() => keep(foldRows(toRows(items, [], undefined, asked, asks))), [keep, items, asked, asks]);
  const follow = useFollow(log, flow, true, rows.length > 0, () => {});
  const chunks = useMemo(() => cut(rows), [cut, rows]);
  const drawn = useMemo(() => newest(chunks, shown), [chunks, shown]);
  const hidden = rows.length - drawn.reduce((sum, chunk) => sum + chunk.rows.length, 0);
  const actions = useMemo(() => ({ onImage: (src: string, set?: PictureSet) => setPicture({ src, set }) }), []);
  return (
    <AgentIdContext value={agentId}>
      <div
        ref={log}
        className="chat-log"
        role="log"
        aria-label={label}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: with the keyboard in it, PageUp and the others scroll it
        tabIndex={0}
        onKeyDown={(event) => {
          pressInRows(event, event.currentTarget);
          follow.reader();
        }}
      >
        <div ref={flow} className="chat-flow read-only">
          {!rows.length && <p className="msg note">{empty}</p>}
          {hidden > 0 && (
            <button
              type="button"
              className="text-s text-quiet lifts brightens earlier"
              onClick={() => setShown(shown + PAGE)}
            >
              Show earlier ({hidden} more)
            </button>
          )}
          <Rows chunks={drawn} rows={rows} agentId={agentId} agentName={name} busy={busy} actions={actions} />
          {live && (
            <div className="live">
              <span className="dots" aria-hidden="true">
                <i />
                <i />
                <i />
              </span>
              {live}
            </div>
          )}
        </div>
      </div>
      {picture && <Lightbox src={picture.src} set={picture.set} onClose={() => setPicture(undefined)} />}
    </AgentIdContext>
  );
}
