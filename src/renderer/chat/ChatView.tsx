import {
  type KeyboardEvent,
  useCallback,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import type { AgentActivity } from "../../shared/agents";
import type { AccountLimits, RemoteState } from "../../shared/events";
import { OFFICE_MARK } from "../../shared/mail";
import type { AgentActions, AgentInfo } from "../state/agentInfo";
import type { Need, NeedActions } from "../state/needs";
import { AgentIdContext } from "../ui/links";
import { hint, jumpsToLatest, matches, typingIn } from "../ui/shortcuts";
import { AskSelection } from "./AskSelection";
import { offerFocus } from "./agentChats";
import { toMarkdown } from "./asMarkdown";
import { Blank } from "./Blank";
import { ChatMenu } from "./ChatMenu";
import { groupSteps, Lightbox, type PictureSet, type ShowPicture } from "./cards";
import type { Parts } from "./composer/box";
import { messageOf } from "./composer/box";
import { Composer } from "./composer/Composer";
import { covered, keepKeyboard } from "./keepKeyboard";
import { rowKeeper } from "./keepRows";
import { LiveLine } from "./LiveLine";
import { chunker, newest } from "./log/chunks";
import { Rows } from "./log/Rows";
import { SearchBar } from "./log/SearchBar";
import { useFollow } from "./log/useFollow";
import { fromView, lastJump, neighbour, show } from "./log/userJump";
import { type Jump, useJumpTo, useWindow } from "./log/useWindow";
import { ProcBar } from "./ProcBar";
import type { ChatRow, HandoffItem, UserRow } from "./row";
import { mergeItems, toRows } from "./rows";
import type { RowActions } from "./rows/RowView";
import { shownItems } from "./talk";
import { useTalk } from "./useTalk";
import { NeedBox, SideQuestion } from "./Waiting";
import "./chat.css";
import "./around.css";

export interface ChatViewProps {
  agentId: string;
  agentName: string;
  activity: AgentActivity;
  detail?: string;
  mode?: string;
  asleep: boolean;
  /** The first thing it waits on, and how many more wait behind. */
  need?: Need;
  moreNeeds: number;
  needActions: NeedActions;
  /** A hidden chat keeps its state, draws nothing and asks for nothing. */
  visible: boolean;
  /** Any change gives the message box the keyboard. */
  focusTick: number;
  jump?: Jump;
  limits: AccountLimits;
  info: AgentInfo;
  actions: AgentActions;
  /** The subagents that wait for a permission. */
  waitingSubagents: string[];
  /** The hand-offs that it sent. */
  outgoing?: readonly HandoffItem[];
  /** Only for a program that can be steered from a phone. */
  remote?: RemoteState;
  onWake(): void;
  onTerminal(): void;
}

const NONE: readonly HandoffItem[] = [];
/** What stands behind a message and is no answer to it: its pictures, and what hooks say. */
const isBeside = (row: ChatRow) =>
  row.kind === "image" || (row.kind === "events" && row.chips.every(({ event }) => event === "hook"));
const SCROLLS: ReadonlySet<string> = new Set(["PageUp", "PageDown", "Home", "End", "ArrowUp", "ArrowDown", " "]);

/** The conversation with one agent. */
export function ChatView(props: ChatViewProps) {
  const { agentId, agentName, activity, asleep, need, visible, info, actions, onTerminal } = props;
  const { talk, box, state, busy, working } = useTalk(props);
  const { items, sent, gone, cut, idleAt, unheard, more, loading, btw, stopping, error } = state;
  const chat = useRef<HTMLElement>(null);
  const log = useRef<HTMLDivElement>(null);
  const flow = useRef<HTMLDivElement>(null);

  const { outgoing = NONE } = props;
  const all = useMemo(
    () => toRows(mergeItems(shownItems({ items, gone, cut }), outgoing), sent, { idleAt, unheard }),
    [items, gone, cut, sent, outgoing, idleAt, unheard],
  );
  // What only the program's queue knows is sure to wait only while it works.
  const found = useMemo(
    () => (working ? all : all.filter((row) => row.kind !== "user" || !row.waiting || row.unheard)),
    [all, working],
  );
  const [query, setQuery] = useState<string>();
  const [queryTick, setQueryTick] = useState(0);
  // To search a long conversation all of it is drawn: the letters typed meanwhile don't wait for that.
  const searched = useDeferredValue(query)?.trim() ?? "";
  const searching = searched !== "";
  const [{ keep, cut: intoChunks }] = useState(() => ({ keep: rowKeeper(), cut: chunker() }));
  const rows = useMemo(() => keep(groupSteps(found)), [keep, found]);
  const chunks = useMemo(() => intoChunks(rows), [intoChunks, rows]);
  const { shown, setShown, showEarlier } = useWindow(talk, more, rows.length);
  const drawn = useMemo(() => (searching ? chunks : newest(chunks, shown)), [chunks, searching, shown]);
  const hidden = useMemo(() => rows.length - drawn.reduce((sum, chunk) => sum + chunk.rows.length, 0), [rows, drawn]);

  const earlier = () => void showEarlier(() => follow.holdPlace());
  const follow = useFollow(log, flow, visible, () => !searching && earlier());
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows may have come in above what is being read
  useLayoutEffect(() => follow.keepPlace(), [drawn]);
  const [lost, forgetLost] = useJumpTo({
    jump: props.jump,
    rows: state.known && !loading ? rows : undefined,
    talk,
    more,
    log,
    follow,
    setShown,
  });

  const [picture, setPicture] = useState<{ src: string; set?: PictureSet }>();
  const onImage = useCallback<ShowPicture>((src, set) => setPicture({ src, set }), []);
  const latest = useRef({ found, follow });
  latest.current = { found, follow };
  const rowActions = useMemo<RowActions>(
    () => ({
      onImage,
      onRewind: (message) => void talk.rewind(message),
      async onTakeBack() {
        const queued = latest.current.found.filter(
          (row): row is UserRow => row.kind === "user" && row.pending === true && row.queued === true,
        );
        const words = await talk.takeBack(queued);
        if (!words) return;
        box.add(words);
        offerFocus(box);
      },
    }),
    [talk, box, onImage],
  );

  const send = (parts: Parts) => {
    follow.toLatest();
    talk.send(messageOf(parts), busy).catch(() => {
      box.putBack(parts);
      offerFocus(box);
    });
  };
  const stop = () => {
    const last = found.findLast((row) => (row.kind === "user" ? !row.queued : !isBeside(row)));
    const own = last?.kind === "user" && !last.text.startsWith(OFFICE_MARK);
    talk.stop(own ? last.text : undefined);
  };

  const [closedNeed, setClosedNeed] = useState("");
  const needText = need ? JSON.stringify(need) : "";
  const needClosed = needText === closedNeed;
  // The same question asked once more is another one.
  useEffect(() => {
    if (!needText) setClosedNeed("");
  }, [needText]);
  const closeNeed = (closed: boolean) => setClosedNeed(closed ? needText : "");

  const openSearch = (text: string) => {
    setQuery(text);
    setQueryTick((tick) => tick + 1);
  };
  const jumpMessages = (dir: 1 | -1) => {
    const element = log.current!;
    const from = lastJump(element);
    const to = from ? neighbour(element, from, dir) : fromView(element, dir, follow.follows());
    if (to) show(to);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (SCROLLS.has(event.key) && !typingIn(event.target)) follow.reader();
    const press = event.nativeEvent;
    if (event.defaultPrevented) return;
    if (matches(press, "chat-find")) openSearch(query ?? "");
    else if (jumpsToLatest(press, event.target)) follow.toLatest();
    else if (matches(press, "jump-messages")) jumpMessages(event.key === "ArrowUp" ? -1 : 1);
    else if (event.key === "Escape" && !press.isComposing && !covered()) {
      // The innermost thing first.
      if (btw) talk.dismissBtw();
      else if (need && !needClosed) closeNeed(true);
      else if (busy && !stopping) stop();
      else return;
    } else return;
    event.preventDefault();
  };
  useEffect(() => {
    if (!visible) return;
    const onKey = (event: globalThis.KeyboardEvent) => {
      const inside = event.target instanceof Node && chat.current?.contains(event.target);
      if (inside || event.defaultPrevented || !jumpsToLatest(event, event.target) || covered()) return;
      event.preventDefault();
      latest.current.follow.toLatest();
    };
    window.addEventListener("keydown", onKey);
    return () => window.removeEventListener("keydown", onKey);
  }, [visible]);

  useEffect(
    () =>
      keepKeyboard(chat.current!, (had) => {
        // A sleeping agent has no message box.
        log.current!.focus();
        // After a prompt the next one may come, and takes keys that aren't typed anywhere.
        if (!had.closest(".need-panel")) box.wantFocus();
      }),
    [box],
  );

  // Subagent cards quote through the view that holds them.
  useEffect(() => {
    const element = chat.current!;
    const onQuote = (event: Event) => {
      const { detail } = event as CustomEvent<string | { text: string; note?: string }>;
      if (typeof detail === "string") box.quote(detail);
      else box.quote(detail.text, detail.note);
    };
    element.addEventListener("qm-quote", onQuote);
    return () => element.removeEventListener("qm-quote", onQuote);
  }, [box]);

  // The turn began with what the person said last, unless the agent has rested since.
  const restedAt = useRef(0);
  useEffect(() => {
    if (!busy) restedAt.current = Date.now();
  }, [busy]);
  const saidAt = useMemo(() => items.findLast((item) => item.kind === "user")?.at ?? 0, [items]);
  const since = saidAt >= restedAt.current ? saidAt : 0;

  return (
    <AgentIdContext value={agentId}>
      <section
        ref={chat}
        className="chat"
        data-agent={agentId}
        data-busy={busy || undefined}
        data-asleep={asleep || undefined}
        aria-label={`Chat with ${agentName}`}
        tabIndex={-1}
        hidden={!visible}
        onKeyDown={onKeyDown}
      >
        <AskSelection agentName={agentName} chat={chat} log={log} onQuote={box.quote} />
        {query !== undefined && (
          <SearchBar
            query={query}
            searched={searched}
            onQuery={setQuery}
            onClose={() => setQuery(undefined)}
            flow={flow}
            rows={drawn}
            visible={visible}
            onMatch={follow.leave}
            focusTick={queryTick}
          />
        )}
        <ChatMenu markdown={() => toMarkdown(all, agentName)} onSearch={() => openSearch("")} />
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: with the keyboard in it, PageUp and the others scroll it */}
        <div ref={log} className="chat-log" role="log" aria-label={`Conversation with ${agentName}`} tabIndex={0}>
          <div ref={flow} className="chat-flow">
            {!rows.length && (
              <Blank
                agentId={agentId}
                name={agentName}
                asleep={asleep}
                loading={loading || !state.known}
                bytes={state.bytes}
              />
            )}
            {lost !== undefined && (
              <div className="msg note td-lost" role="note" aria-label="Message not found">
                <span>
                  <b>That message is no longer in this chat.</b>
                  {lost && ` It said: “${lost}”`}
                </span>
                <button type="button" className="off" aria-label="Dismiss" onClick={forgetLost}>
                  ×
                </button>
              </div>
            )}
            {(hidden > 0 || more) && (
              <button type="button" className="earlier" onClick={earlier}>
                Show earlier{hidden > 0 && ` (${hidden} more)`}
              </button>
            )}
            <Rows chunks={drawn} rows={rows} agentId={agentId} agentName={agentName} busy={busy} actions={rowActions} />
            {busy && (
              <LiveLine
                agentName={agentName}
                activity={activity}
                detail={props.detail}
                stopping={stopping}
                since={since}
                visible={visible}
              />
            )}
          </div>
        </div>
        <div className="chat-foot">
          {need && (
            <NeedBox
              agentName={agentName}
              need={need}
              more={props.moreNeeds}
              actions={props.needActions}
              closed={needClosed}
              onClose={closeNeed}
              onTerminal={onTerminal}
            />
          )}
          {error && (
            <div className="chat-banner bad" role="alert">
              <span className="grow">{error}</span>
              <button type="button" className="btn small" onClick={onTerminal}>
                Open terminal
              </button>
            </div>
          )}
          {btw && <SideQuestion agentId={agentId} btw={btw} onDismiss={talk.dismissBtw} />}
          {!asleep && (
            <div className="statusrow">
              <ProcBar agentId={agentId} visible={visible} />
            </div>
          )}
          <Composer
            agentId={agentId}
            agentName={agentName}
            box={box}
            asleep={asleep}
            busy={busy}
            blocked={need !== undefined}
            mode={props.mode}
            visible={visible}
            focusTick={props.focusTick}
            info={info}
            actions={actions}
            limits={props.limits}
            stopping={stopping}
            onSend={send}
            onWake={props.onWake}
            onStop={() => talk.stop()}
            onError={talk.tell}
            latest={
              follow.away && (
                <button type="button" className="jump" title={hint("latest")} onClick={follow.toLatest}>
                  ↓ Latest
                </button>
              )
            }
          />
        </div>
        {picture && <Lightbox src={picture.src} set={picture.set} onClose={() => setPicture(undefined)} />}
      </section>
    </AgentIdContext>
  );
}
