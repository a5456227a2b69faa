/*
 * Draws the message box in two forms, one for an agent that is awake and one for an agent asleep,
 * and sends what is written there. Both read the draft from the store in `box` and write their
 * changes back to it, so the text outlives the switch between them. Keys go first to the
 * suggestions, then to the box's own commands, and what neither takes is left to the editor.
 * Sending waits until the box is whole, takes its parts out and hands them to `onSend`. The outer
 * component also tells the keyboard module where the focus belongs in this chat.
 */
import { type DragEvent, type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { errText } from "../../../bridge/errors";
import { unwrapPasted } from "../../../shared/pasted";
import { PixelIcon } from "../../pixel/PixelIcon";
import { MainButton, SmallButton } from "../../ui/Controls";
import { qm } from "../../ui/qm";
import { keysOf } from "../../ui/shortcuts";
import { Toolbar } from "../../ui/Toolbar";
import { beginMessage, cardsIn, digitsWait, isBetween, messageField, startOf } from "../askKeys";
import type { ChatViewProps } from "../props";
import { noteKey, noteSent } from "../ticks";
import { AttachedPicture, Attachments } from "./Attachments";
import { attachFiles, namesOnly, serveChips } from "./attach";
import { type Attachment, type Box, isEmpty, type Parts } from "./box";
import { HelpCard } from "./HelpCard";
import { type EditorHandle, MessageEditor } from "./MessageEditor";
import { ModeChip } from "./ModeChip";
import { ModelChip } from "./ModelChip";
import { MoreMenu } from "./MoreMenu";
import { Quotes } from "./Quotes";
import { Suggestions } from "./Suggestions";
import { onFirstLine, onLastLine } from "./sentBefore";
import type { Suggestion } from "./suggest";
import { UsageRing } from "./UsageRing";
import { useOffers } from "./useOffers";
import "./composer.css";
import "./menus.css";
import { counted } from "../../../shared/words";
import { useOnTop } from "../../guard/Guarded";
import { focusedElement } from "../../ui/focus";
import * as keyboard from "../../ui/keyboard";

interface ComposerProps
  extends Pick<
    ChatViewProps,
    "agentId" | "agentName" | "asleep" | "mode" | "visible" | "isPicked" | "info" | "actions" | "limits" | "onWake"
  > {
  box: Box;
  busy: boolean;
  /** It waits for the person: a prompt stands above the box. */
  blocked: boolean;
  /**
   * Disables the stop button.
   */
  stopping: boolean;
  /** With `atOnce` the agent's turn is stopped for it. */
  onSend(parts: Parts, atOnce?: boolean): void;
  onStop(): void;
  onError(sentence: string): void;
  /** The way back to the conversation's end, while it is out of sight. */
  latest?: ReactNode;
}

const keysHint = () =>
  `${keysOf("send")} sends · ${keysOf("newline")} new line · ${keysOf("history")} earlier messages · ${keysOf("search-sent")} search them`;

/** These words stand or go together. */
const unbroken = (words: string) => words.replaceAll(" ", "\u00a0");

/**
 * Nothing for a count of zero, so the sleeping line mentions only what is there.
 */
const waiting = (count: number, thing: string) => (count ? ` ${counted(count, thing)} waiting.` : "");

interface AsleepProps extends ComposerProps {
  /** Has the keyboard in place of the message box: what is typed there waits, and only Enter wakes the agent. */
  line: RefObject<HTMLParagraphElement | null>;
}

function Asleep({ agentName, box, info, actions, onWake, onError, latest, line }: AsleepProps) {
  const wake = () => void onWake().catch((refusal) => onError(errText(refusal)));
  const { text, quotes, attachments } = useStore(box.state);
  const draft = useRef<HTMLTextAreaElement>(null);
  // A new field begins before its text.
  useLayoutEffect(() => {
    // Reads the caret once instead of subscribing to it. Were it set again at each change, it
    // would work against the person's own typing and selecting.
    const { caret } = box.state.getState();
    draft.current!.setSelectionRange(caret, caret);
  }, [box]);
  // Items with a `context` are counted apart from files: three attachments of which one has it are
  // 2 files and 1 picked item.
  const chips = attachments.filter((one) => one.context);
  return (
    <div ref={useOnTop()} className="across composer asleep">
      {latest}
      <textarea
        ref={draft}
        className="sr sleep-draft"
        tabIndex={-1}
        aria-label={`Message ${agentName} when it is awake`}
        value={text}
        onChange={({ target, nativeEvent }) => {
          // The browser names the kind of input, such as `insertFromPaste`, but not every native
          // event has that field. The box is told whether text was typed or pasted.
          const isPaste = "inputType" in nativeEvent && /Paste|Drop/.test(String(nativeEvent.inputType));
          box.typed(target.value, isPaste ? "paste" : "type", target.selectionStart);
        }}
        onKeyDown={(event) => {
          // Enter wakes the agent and leaves the draft where it is. Shift+Enter passes through and
          // makes a new line.
          if (event.key !== "Enter" || event.shiftKey) return;
          event.preventDefault();
          wake();
        }}
      />
      <p
        className="grow breaks"
        ref={line}
        tabIndex={-1}
        onKeyDown={({ key, ctrlKey, metaKey, altKey }) => {
          // A printable key has a name of one character, unlike "Tab" or "Escape". The focus moves
          // while the key goes down, so the character itself lands in the draft. Shortcuts with
          // Ctrl, Cmd or Alt don't move it.
          if (key.length === 1 && !ctrlKey && !metaKey && !altKey) keyboard.focusOn(draft.current);
        }}
      >
        {agentName} is asleep.{info.lastLine && ` ${info.lastLine}`}
        {waiting(text.trim() ? 1 : 0, "draft")}
        {waiting(quotes.length, "quote")}
        {waiting(attachments.length - chips.length, "file")}
        {waiting(chips.length, "picked item")}
        {text.trim() && <q className="text-plain own-line cut">{text}</q>}
      </p>
      {/* One that can't be woken any more must still be removable. */}
      <MoreMenu info={info} actions={actions} />
      <MainButton onClick={wake}>Wake {agentName}</MainButton>
    </div>
  );
}

function HistoryHint({ box }: { box: Box }) {
  // `useShallow` is needed because the selector builds a new object each time, which would
  // otherwise always count as a change. An index of -1 gives 0 and hides the hint, and index 0
  // reads "1 of" the number sent.
  const { at, count } = useStore(
    box.state,
    useShallow(({ walk, sent }) => ({ at: walk.index + 1, count: sent.length })),
  );
  if (!at) return null;
  return (
    <p className="wraps note history-hint" role="status">
      <b>
        ↑ history {at} of {count}
      </b>
      <span>your draft is kept</span>
      <span>↓ newer · Esc back to my draft</span>
    </p>
  );
}

interface AwakeProps extends ComposerProps {
  editor: RefObject<EditorHandle | null>;
  onView(attachment: Attachment): void;
}

function Awake(props: AwakeProps) {
  const { agentId, agentName, box, editor, busy, blocked, visible, info, actions, onError, onSend } = props;
  const { text, caret, quotes, attachments } = useStore(box.state);
  const picker = useRef<HTMLInputElement>(null);
  const [help, setHelp] = useState(false);
  const [over, setOver] = useState(false);
  const offers = useOffers(agentId, text, caret, visible);

  const attach = (files: Iterable<File>) => attachFiles(agentId, box, files, onError);
  const empty = !text.trim() && !quotes.length && !attachments.length;

  // A picture pasted right before Enter belongs to the message.
  const submit = (atOnce = false) => box.whenWhole(() => sendAll(atOnce));
  // Reads the box only when it is called, after the wait, so a picture that arrived meanwhile is
  // included.
  const sendAll = (atOnce: boolean) => {
    const { words, ...more } = box.parts();
    // `/help` is answered here and never sent, but only when it stands alone. With a quote or a
    // file it goes out like any other message.
    if (words.toLowerCase() === "/help" && !more.quotes.length && !more.attachments.length) {
      box.clear();
      setHelp(true);
      return;
    }
    // Takes the parts out of the box. When there is nothing to send it gives none, and then
    // nothing is noted or sent.
    const parts = box.take();
    if (!parts) return;
    noteSent(agentId);
    onSend(parts, atOnce);
  };
  const accept = ({ from, to, insert }: Suggestion) => {
    box.edit(text.slice(0, from) + insert + text.slice(to), "edit", from + insert.length);
  };
  const pick = (name: string) => {
    setHelp(false);
    // Replaces the whole draft, with a space at the end so that arguments can follow.
    box.replace(`/${name} `);
    keyboard.open(agentId);
  };

  /** Whether the key was the suggestions'. */
  const steer = (event: KeyboardEvent): boolean => {
    // Without a chosen suggestion each key goes on to the box. Enter accepts only what would
    // change the draft: with "/compact" typed in full, the insert "/compact " is the same once
    // trimmed, so Enter falls through and sends.
    const { found, at } = offers;
    const one = found[at];
    if (!one) return false;
    if (event.key === "Escape") {
      // Escape closes only the suggestions. Handlers further up must not act on the same press.
      event.stopPropagation();
      offers.dismiss();
    } else if (event.key === "ArrowDown") offers.choose(Math.min(at + 1, found.length - 1));
    else if (event.key === "ArrowUp") offers.choose(Math.max(at - 1, 0));
    else if (event.key === "Tab" && !event.shiftKey) accept(one);
    else if (event.key === "Enter" && !event.shiftKey && !one.written && one.insert.trim() !== text.trim()) accept(one);
    else return false;
    return true;
  };
  /** Whether the key is the box's and not the editor's. */
  const act = (event: KeyboardEvent): boolean => {
    // While an input method is composing, Enter and the arrows belong to it. Without this,
    // confirming a word would send the message.
    if (event.isComposing) return false;
    const { key, shiftKey, altKey, ctrlKey, metaKey } = event;
    const command = ctrlKey || metaKey;
    const letter = key.toLowerCase();
    // Ctrl or Cmd with Z undoes, with Shift it redoes, and Y redoes with Ctrl alone. The letter is
    // lowercased because Shift turns it into "Z".
    if (command && !altKey && (letter === "z" || (letter === "y" && ctrlKey && !metaKey))) {
      if (letter === "y" || shiftKey) box.redo();
      else box.undo();
      return true;
    }
    const plain = !altKey && !command;
    // Comes before Enter and the arrows below, which would otherwise send the draft or walk
    // through the history while suggestions are open.
    if (plain && steer(event)) return true;
    if (key === "Enter" && !shiftKey) {
      // A key still held down from a prompt's button sends no draft.
      if (!event.repeat) submit();
      // Also for a held key: it counts as handled, so that it adds no new line either.
      return true;
    }
    if (key === "Tab" && shiftKey) {
      qm.chatCycleMode(agentId).catch((error) => onError(errText(error)));
      return true;
    }
    const state = box.state.getState();
    // Taken only when something was sent before. Otherwise the key is left alone.
    if (letter === "r" && ctrlKey && !metaKey && !altKey && !shiftKey && state.sent.length) {
      box.search();
      return true;
    }
    // Up looks at the selection's start and Down at its end. History is reached only from the
    // first or the last line; elsewhere, or when the box has no message to go to, the result is
    // false and the caret moves as usual.
    const selection = editor.current!.selection();
    if (key === "ArrowUp" && plain && !shiftKey) return onFirstLine(state.text, selection.from) && box.older();
    if (key === "ArrowDown" && plain && !shiftKey) return onLastLine(state.text, selection.to) && box.newer();
    // Escape is stopped only if there was a draft to go back to. Otherwise it travels on to
    // whoever listens above.
    if (key === "Escape" && box.toDraft()) {
      event.stopPropagation();
      return true;
    }
    return false;
  };
  const onPaste = (event: ClipboardEvent) => {
    const pasted = event.clipboardData?.getData("text/plain") ?? "";
    const html = event.clipboardData?.getData("text/html") ?? "";
    const files = [...(event.clipboardData?.files ?? [])];
    const bare = unwrapPasted(pasted);
    // A clipboard can hold files and text at once. The files are attached only when the text is no
    // more than their names; otherwise the text is what counts. Text that unwrapping leaves
    // unchanged is left to the editor's own paste, which is why that branch returns before
    // `preventDefault`.
    if (files.length && namesOnly(pasted, files, html)) attach(files);
    else if (bare !== pasted) editor.current?.insertText(bare.replace(/\r?\n$/, ""), "paste");
    else return;
    event.preventDefault();
  };
  const drag = {
    onDragOver(event: DragEvent) {
      // Dragged text is left to the editor. For files the default must be prevented, or the
      // browser refuses the drop.
      if (!event.dataTransfer.types.includes("Files")) return;
      event.preventDefault();
      setOver(true);
    },
    onDragLeave: () => setOver(false),
    onDrop(event: DragEvent) {
      setOver(false);
      if (!event.dataTransfer.files.length) return;
      event.preventDefault();
      // Keeps a drop zone further out from handling the same files again.
      event.stopPropagation();
      attach(event.dataTransfer.files);
    },
  };

  // Waiting for an answer goes before being busy, so an agent that is both points to the prompt
  // above.
  const placeholder = blocked
    ? `${agentName} is waiting for you above`
    : busy
      ? `${agentName} is working… ${unbroken("your message goes in next")}`
      : `Message ${agentName} ${unbroken(" ·  / commands and skills")} ${unbroken(" ·  @ files")}`;

  return (
    <div
      ref={useOnTop()}
      className={`composer ${over ? "over" : ""} ${text.startsWith("!") ? "is-shell" : ""}`}
      {...drag}
    >
      {props.latest}
      {help && (
        <HelpCard
          commands={offers.commands}
          onPick={pick}
          onClose={() => {
            setHelp(false);
            keyboard.open(agentId);
          }}
        />
      )}
      <Suggestions offers={offers} onPick={accept} />
      <div className="stack composer-box">
        <Attachments agentId={agentId} box={box} attachments={attachments} onView={props.onView} />
        <Quotes box={box} quotes={quotes} onDone={() => keyboard.open(agentId)} />
        <HistoryHint box={box} />
        {text.startsWith("!") && (
          <span
            className="tag shell-badge"
            title="Runs this command directly, without Claude interpreting it. Claude then sees the output."
          >
            shell
          </span>
        )}
        <MessageEditor
          ref={editor}
          value={text}
          caret={caret}
          placeholder={placeholder}
          label={`Message ${agentName}`}
          hint={keysHint()}
          onChange={(...typed) => {
            // Notes only what comes from the editor. Changes made through the box, such as an
            // accepted suggestion, don't pass here.
            noteKey(agentId);
            box.typed(...typed);
          }}
          onSelect={box.moved}
          onPaste={onPaste}
          onKeyDown={(event) => act(event) && event.preventDefault()}
          onUndo={(redo) => (redo ? box.redo() : box.undo())}
        />
        <Toolbar label="Message" className="composer-bar">
          <input
            ref={picker}
            type="file"
            multiple
            hidden
            onChange={(event) => {
              // The files are copied into an array first, because clearing the field empties its
              // own list. Clearing is needed so that picking the same file again counts as a
              // change.
              attach([...event.target.files!]);
              event.target.value = "";
            }}
          />
          <button
            type="button"
            className="icon-btn"
            aria-label="Attach"
            data-hint="Attach pictures or files (or paste, or drop them here)"
            onClick={() => picker.current!.click()}
          >
            <PixelIcon name="plus" scale={1.5} />
          </button>
          <ModeChip agentId={agentId} mode={props.mode} info={info} onError={onError} />
          <ModelChip info={info} actions={actions} />
          <span className="grow" />
          <UsageRing info={info} limits={props.limits} actions={actions} />
          <MoreMenu info={info} actions={actions} />
          {busy && text.trim() && (
            <SmallButton data-hint="Interrupt what it is doing and send this now" onClick={() => submit(true)}>
              Send now
            </SmallButton>
          )}
          {/* Two buttons, not one that changes, and no double click on both: the second press would stop what was sent. */}
          {busy ? (
            <button
              key="stop"
              type="button"
              className="go stop"
              aria-label="Stop"
              data-hint={`Interrupt (${keysOf("stop")})`}
              disabled={props.stopping}
              onClick={({ detail }) => detail < 2 && props.onStop()}
            >
              <PixelIcon name="stop" scale={1.5} />
            </button>
          ) : (
            <button
              key="send"
              type="button"
              className="go"
              aria-label="Send"
              data-hint={`Send (${keysOf("send")}) · ${keysOf("newline")} new line · ${keysOf("cycle-mode")} changes mode`}
              disabled={empty}
              onClick={() => submit()}
            >
              <PixelIcon name="send" scale={1.5} />
            </button>
          )}
        </Toolbar>
      </div>
    </div>
  );
}

/** The message box: words, files, quotes and commands on their way to the agent. */
export function Composer(props: ComposerProps) {
  const { agentId, box, asleep, visible, isPicked, onError } = props;
  const editor = useRef<EditorHandle>(null);
  const line = useRef<HTMLParagraphElement>(null);
  // Only one of the two forms is mounted, so one ref is empty: the editor's place is tried first,
  // then the sleeping line. Before either is there, this gives undefined.
  const view = () => (editor.current?.place() ?? line.current)?.closest(".chat");
  keyboard.usePlace(visible, {
    name: agentId,
    picked: isPicked,
    isReady: true,
    view,
    field(comes) {
      // Who comes to an agent that asks comes to answer, whatever stands in the box. There digits lead to the answers, and
      // what is typed goes into the box all the same.
      const asked = (comes || isEmpty(box.parts())) && cardsIn(view()!)[0];
      // A focus already inside the card stays where it is, so that coming back doesn't throw the
      // person to the card's start.
      if (asked) return asked.contains(focusedElement()) ? null : startOf(asked);
      return editor.current ? messageField(view()!) : line.current;
    },
    // Asleep there is no editor to insert at the caret, so the text is added to the box directly.
    write: (text) => (editor.current ? editor.current.insertText(text, "type") : box.add(text)),
    begin: (digits) => beginMessage(view()!, box, digits),
    digitsWait: (focused) => digitsWait(focused, box),
    // Inside the composer the focus may be taken only while the box is empty. Elsewhere the place
    // itself decides.
    givesWay: (focused) => (focused.closest(".composer") ? isEmpty(box.parts()) : isBetween(focused)),
  });
  // Holds the newest `onError`, so the effect below need not depend on it. A new function at each
  // render would otherwise end and restart the serving of chips.
  const latest = useRef(onError);
  latest.current = onError;
  // Also while the agent sleeps: what is offered then waits.
  useEffect(() => serveChips(agentId, box, (sentence) => latest.current(sentence)), [agentId, box]);
  // What is being drawn stays when the agent falls asleep.
  const [viewed, setViewed] = useState<Attachment>();
  // The open picture stands beside the two forms and not inside one, so swapping them doesn't
  // unmount it.
  return (
    <>
      {asleep ? <Asleep {...props} line={line} /> : <Awake {...props} editor={editor} onView={setViewed} />}
      {viewed && (
        <AttachedPicture agentId={agentId} box={box} attachment={viewed} onClose={() => setViewed(undefined)} />
      )}
    </>
  );
}
