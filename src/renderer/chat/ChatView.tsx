/*
 * Draws the chat with one agent and ties reading, searching, sending and the keyboard together.
 * The state from useTalk becomes rows in useRows, passes through the layout's rules, and is cut by
 * useWindow to the rows that Conversation draws. Where the reader stands, known to useFollow,
 * feeds back into that window and into jumps. What the person sends, stops or takes back goes out
 * through talk. Whether a prompt is closed is held here and not in Foot, because the Esc and
 * answer keys need it too.
 */
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { isTurnOver } from "../../shared/agents";
import { written } from "../../shared/pasted";
import { toNextWaiting, turnPanelTo } from "../state/agentActions";
import type { Jump } from "../state/layout";
import { useChatMod } from "../state/looks";
import { open } from "../state/open";
import { waitOf } from "../state/waits";
import { focusedElement } from "../ui/focus";
import * as keyboard from "../ui/keyboard";
import { AgentIdContext } from "../ui/links";
import { hint } from "../ui/shortcuts";
import { listen } from "../ui/together";
import { AskSelection } from "./AskSelection";
import { awaitNext, throughCards } from "./askKeys";
import { toMarkdown } from "./asMarkdown";
import { ChatMenu } from "./ChatMenu";
import { Lightbox, type PictureSet, type ShowPicture } from "./cards";
import { attachFiles } from "./composer/attach";
import { messageOf, type Parts } from "./composer/box";
import { Foot } from "./Foot";
import { useLayoutRules } from "./layout/useLayoutRules";
import { Conversation } from "./log/Conversation";
import { SearchBar } from "./log/SearchBar";
import { useFollow } from "./log/useFollow";
import { useSearch } from "./log/useSearch";
import { useJumpTo, useWindow } from "./log/useWindow";
import { Place, Readers } from "./Place";
import type { ChatViewProps } from "./props";
import type { ChatRow } from "./row";
import type { RowActions } from "./rows/RowView";
import { SayContext } from "./say";
import { isRecorded, keepWhile } from "./unsent";
import { ShownContext } from "./useClock";
import { useKeys } from "./useKeys";
import { useRows } from "./useRows";
import { useTalk } from "./useTalk";
import { useClosedNeed } from "./Waiting";
import "./chat.css";
import "./around.css";

export type { ChatViewProps } from "./props";

/** What stands behind a message and is no answer to it: its pictures, and what hooks say. */
const isBeside = (row: ChatRow) =>
  row.kind === "image" || (row.kind === "events" && row.chips.every(({ event }) => event === "hook"));

/** The conversation with one agent. */
export function ChatView(props: ChatViewProps) {
  const { agentId, agentName, asleep, need, visible } = props;
  const used = useTalk(props);
  const { talk, box, state, busy, working } = used;
  const { more, btw } = state;
  const chat = useRef<HTMLElement>(null);
  const log = useRef<HTMLDivElement>(null);
  const flow = useRef<HTMLDivElement>(null);

  const inTurn = !isTurnOver(props.activity);
  const { all, found, rows } = useRows(state, props.own, inTurn, asleep);
  const { layout, widgets } = useChatMod();
  const hasBehind = widgets.some(({ slot }) => slot === "chat-behind");
  const search = useSearch();
  const searching = search.searched !== "";
  // Filled by useJumpTo further down when it finds its row, and read by useLayoutRules on the
  // render after that.
  const [sought, setSought] = useState("");
  const shown = useLayoutRules(found, rows, searching ? undefined : layout, sought);
  // useWindow has to ask whether the reader is at the end, but useFollow, which knows, needs the
  // drawn rows first. The ref breaks that circle; until it is filled, the answer is yes.
  const atEnd = useRef<() => boolean>(() => true);
  const { drawn, hidden, setShown, showEarlier } = useWindow({
    talk,
    more,
    rows: shown,
    whole: searching,
    atEnd: () => atEnd.current(),
  });

  // Names follow before it is declared, which works only because it runs after the render, never
  // during it.
  const earlier = () => void showEarlier(() => follow.holdPlace());
  const follow = useFollow(log, flow, visible, drawn.length > 0, () => !searching && earlier());
  // Set again on each render, so the effect below can depend on talk alone and still ask the
  // current follow.
  atEnd.current = follow.follows;
  useEffect(() => talk.readBy(() => !atEnd.current()), [talk]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows may have come in above what is being read
  useLayoutEffect(() => follow.keepPlace(), [drawn]);
  // A lead from inside the chat counts only while props.jump is the one it was made under. Led to
  // row A under jump 1, the view goes to A; once jump 2 arrives, after no longer matches and jump
  // 2 wins.
  const [led, setLed] = useState<{ to: Jump; after?: Jump }>();
  /** Brings a row into sight, until the person is led elsewhere. */
  const showRow = (itemId: string) =>
    setLed({ to: { agentId, itemId, excerpt: "", n: Date.now() }, after: props.jump });
  const [lost, forgetLost] = useJumpTo({
    jump: led && led.after === props.jump ? led.to : props.jump,
    rows: state.known && !state.loading ? rows : undefined,
    talk,
    more,
    log,
    follow,
    setShown,
    onFound: setSought,
  });

  const [picture, setPicture] = useState<{ src: string; set?: PictureSet }>();
  // Keeps one identity for the life of the view, so that rowActions isn't rebuilt on each render.
  const onImage = useCallback<ShowPicture>((src, set) => setPicture({ src, set }), []);
  const rowActions = useMemo<RowActions>(
    () => ({
      onImage,
      onRewind: (message) => void talk.rewind(message),
      onTakeBack() {
        // Started once; the one promise is shared by all queued messages kept below. Messages that
        // were not queued are left alone.
        const taking = talk.takeBack();
        // They are kept until they stand in the box.
        for (const { text, at, queued } of talk.state.getState().sent)
          if (queued) void keepWhile(agentId, box, { words: text, quotes: [], attachments: [] }, taking, at);
      },
    }),
    [agentId, talk, box, onImage],
  );

  // With the agent busy, a plain send passes true and false to talk.send, and one with atOnce
  // passes false and true. A failed send is dealt with here: the parts go back into the box and
  // the keyboard is offered to it, so the promise given to keepWhile resolves with undefined.
  const send = (parts: Parts, atOnce = false) => {
    follow.toLatest();
    const sending = talk.send(messageOf(parts), busy && !atOnce, atOnce).then(
      () => isRecorded(parts),
      () => {
        box.putBack(parts);
        keyboard.offer(agentId);
      },
    );
    void keepWhile(agentId, box, parts, sending);
  };
  // Lets say keep its identity while busy and follow change. It goes out through a context, where
  // a new function on each render would draw all its readers again.
  const now = useRef({ busy, toLatest: follow.toLatest });
  now.current = { busy, toLatest: follow.toLatest };
  const say = useCallback(
    (text: string) => {
      now.current.toLatest();
      return talk.send(written(text), now.current.busy);
    },
    [talk],
  );
  // Passes on the last message's text only if nothing has answered it. After "fix it", a picture
  // and a hook's row, the search skips back to the message and "fix it" is passed; with any other
  // kind of row in between, undefined is. Queued messages are skipped, as the turn under way isn't
  // about them.
  const stop = () => {
    const last = found.findLast((row) => (row.kind === "user" ? !row.queued : !isBeside(row)));
    talk.stop(last?.kind === "user" ? last.text : undefined);
  };

  const [needClosed, closeNeed] = useClosedNeed(need);
  // One press does one thing, nearest first: it dismisses the side question, else closes the
  // prompt, else stops the turn. False says there was nothing to do, also while a stop is already
  // under way.
  const onEsc = () => {
    if (btw) talk.dismissBtw();
    else if (need && !needClosed) closeNeed(true);
    else {
      // What was sent just now may not be drawn yet.
      const { eagerAt, stopping } = talk.state.getState();
      if (stopping || !(busy || eagerAt)) return false;
      stop();
    }
    return true;
  };
  /** Whether anybody asks. What has no room here opens where it has; after the last question comes the next agent's. */
  const toAnswer = () => {
    // Read before the prompt is opened again, as that render may move the focus.
    const from = focusedElement();
    // throughCards goes through the page itself, so the prompt has to be rendered before it is
    // called; a plain state update would come too late.
    if (need && needClosed) flushSync(() => closeNeed(false));
    if (throughCards(chat.current!, from)) return true;
    if (need) open("answer", { agentId });
    else if (props.tiled && waitOf(agentId)) turnPanelTo(agentId);
    else return toNextWaiting(agentId);
    return true;
  };
  const onKeyDown = useKeys({ chat, log, visible, isPicked: props.isPicked, follow, search, onEsc, toAnswer });

  useEffect(
    () =>
      keyboard.whenGone(chat.current!, (had) => {
        // A sleeping agent has no message box.
        keyboard.focusOn(log.current);
        // The lost element may already be out of the page, but closest still finds the panel if
        // both were removed together. The log got the focus first, so there is a place for the
        // keyboard either way.
        if (had.closest(".need-panel")) awaitNext(log.current!);
        else keyboard.open(agentId);
      }),
    [agentId],
  );

  const quote = useCallback(
    (text: string, note?: string) => {
      box.quote(text, note);
      keyboard.open(agentId);
    },
    [agentId, box],
  );
  // Subagent cards quote through the view that holds them.
  useEffect(() => {
    const element = chat.current!;
    const onQuote = (event: Event) => {
      // The event carries either the bare text or the text with a note.
      const { detail } = event as CustomEvent<string | { text: string; note?: string }>;
      if (typeof detail === "string") quote(detail);
      else quote(detail.text, detail.note);
    };
    return listen(element, "qm-quote", onQuote);
  }, [quote]);

  // Spread into each Place and not passed whole: Place is memoised and compares the values one by
  // one, while this object is new on each render.
  const here = { agentId, agentName, asleep, working, visible };
  return (
    <AgentIdContext value={agentId}>
      <ShownContext value={visible}>
        <SayContext value={say}>
          <section
            ref={chat}
            className={`grow stack chat ${hasBehind ? "has-behind" : ""}`}
            data-agent={agentId}
            data-busy={busy || undefined}
            data-asleep={asleep || undefined}
            aria-label={`Chat with ${agentName}`}
            tabIndex={-1}
            hidden={!visible}
            onKeyDown={onKeyDown}
            onDragOver={(event) => event.dataTransfer.types.includes("Files") && event.preventDefault()}
            onDrop={(event) => {
              // A drop without files, such as dragged text, is left to the browser. With files its
              // own handling must be stopped, or it could open the file in place of the app.
              if (!event.dataTransfer.files.length) return;
              event.preventDefault();
              attachFiles(agentId, box, event.dataTransfer.files, talk.tell);
            }}
          >
            <Place of="Behind" {...here} />
            <AskSelection agentName={agentName} chat={chat} log={log} onQuote={quote} />
            {visible && <Readers agentId={agentId} rows={rows} whole={!more} />}
            <div className="chat-top">
              <Place of="Top" {...here} />
            </div>
            {search.query !== undefined && (
              <SearchBar
                query={search.query}
                searched={search.searched}
                onQuery={search.set}
                onClose={() => search.set(undefined)}
                flow={flow}
                rows={drawn}
                visible={visible}
                onMatch={follow.leave}
                focusTick={search.tick}
              />
            )}
            <ChatMenu agentId={agentId} markdown={() => toMarkdown(all, agentName)} onSearch={() => search.open("")} />
            <Conversation
              {...{ log, flow, drawn, hidden }}
              chat={props}
              talk={used}
              rows={shown}
              onEarlier={earlier}
              lost={lost}
              onForgetLost={forgetLost}
              actions={rowActions}
            />
            <Foot
              chat={props}
              talk={used}
              rows={rows}
              onShowRow={showRow}
              needClosed={needClosed}
              onCloseNeed={closeNeed}
              onSend={send}
              onStop={stop}
              latest={
                follow.away && (
                  <button type="button" className="jump" title={hint("latest")} onClick={follow.toLatest}>
                    ↓ Latest
                  </button>
                )
              }
            />
            {picture && <Lightbox src={picture.src} set={picture.set} onClose={() => setPicture(undefined)} />}
          </section>
        </SayContext>
      </ShownContext>
    </AgentIdContext>
  );
}
