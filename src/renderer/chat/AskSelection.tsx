import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { onAddSelection } from "../ui/context";
import { OutlineIcon } from "../ui/Icons";
import { withKeyboard } from "../ui/keyboard";
import { keysOf } from "../ui/shortcuts";
import { listen, together } from "../ui/together";
import { markRanges } from "./log/wordMarks";

/** What can be asked about: replies, notes, shell lines and tool cards, not the person's own words. */
const ASKABLE = ".msg.assistant, .msg.note, .msg.shell, .tc";
/** The offer begins this far left of the selection's middle. */
const LEFT_PX = 64;
const EDGE_PX = 8;
const CLOSED_PX = 148;
const ABOVE_PX = 46;

interface Offer {
  text: string;
  range: Range;
  x: number;
  y: number;
  /** Where its pointer sits: over the middle of the selection. */
  nx: number;
  /** Its words are out of sight. */
  away?: boolean;
}

const clamp = (value: number, most: number) => Math.max(EDGE_PX, Math.min(value, most));

/**
 * Whether words behind the element are selected, too. A click that selects a paragraph reaches to the next one, over the
 * names of buttons and whatever else is between them without being selected.
 */
function goesOn(element: Element, range: Range): boolean {
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  texts.currentNode = element;
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (element.contains(text)) continue;
    if (!range.intersectsNode(text)) return false;
    const selected = text === range.endContainer ? text.data.slice(0, range.endOffset) : text.data;
    const holder = text.parentElement!;
    if (selected.trim() && !holder.closest("button") && holder.checkVisibility()) return true;
  }
  return false;
}

/** The selected words, when all of them stand in one thing that can be asked about. */
function selectedIn(log: Element): Pick<Offer, "text" | "range"> | undefined {
  const selection = getSelection();
  if (!selection || selection.isCollapsed || !selection.rangeCount) return undefined;
  const range = selection.getRangeAt(0).cloneRange();
  const start = range.startContainer;
  const element = (start instanceof Element ? start : start.parentElement)?.closest(ASKABLE);
  if (!element || !log.contains(element)) return undefined;
  if (!element.contains(range.endContainer)) {
    if (goesOn(element, range)) return undefined;
    range.setEnd(element, element.childNodes.length);
  }
  // The text as it reads: a range joins paragraphs without a break.
  const text = selection.toString().trim();
  return text ? { text, range } : undefined;
}

/** How far down the offer stands; nothing where its words are out of sight, or would all lie under it. */
function topOver(range: Range, view: DOMRect, log: Element): number | undefined {
  const words = range.getBoundingClientRect();
  if (words.bottom < view.top + ABOVE_PX || words.top > log.getBoundingClientRect().bottom) return undefined;
  return Math.max(4, words.top - view.top - ABOVE_PX);
}

interface AskSelectionProps {
  agentName: string;
  chat: RefObject<HTMLElement | null>;
  log: RefObject<HTMLElement | null>;
  onQuote(text: string, note: string): void;
}

/** Over selected words: a question about them, which goes into the message box as a quote. */
export function AskSelection({ agentName, chat, log, onQuote }: AskSelectionProps) {
  const [offer, setOffer] = useState<Offer>();
  const [asking, setAsking] = useState(false);
  const own = useRef<HTMLFormElement>(null);
  const [note, setNote] = useState("");
  const now = useRef({ offer, asking });
  now.current = { offer, asking };

  useEffect(() => {
    const conversation = log.current!;
    const onSelect = () => {
      if (now.current.asking) return;
      const view = chat.current!.getBoundingClientRect();
      const found = view.width ? selectedIn(conversation) : undefined;
      const y = found && topOver(found.range, view, conversation);
      if (!found || y === undefined) {
        if (now.current.offer) setOffer(undefined);
        return;
      }
      const box = found.range.getBoundingClientRect();
      const middle = box.left + box.width / 2 - view.left;
      const x = clamp(middle - LEFT_PX, view.width - CLOSED_PX);
      setOffer({ ...found, x, y, nx: middle - x });
    };
    // It stays with its words. Out of sight it keeps the keyboard, and what was typed.
    const onScroll = () => {
      const { offer, asking } = now.current;
      if (!asking || !offer) return onSelect();
      // Words that left the conversation come back into sight with nothing.
      if (offer.range.collapsed) return setOffer({ ...offer, away: false });
      const y = topOver(offer.range, chat.current!.getBoundingClientRect(), conversation);
      setOffer({ ...offer, y: y ?? offer.y, away: y === undefined });
    };
    const onAdd = () => {
      if (!now.current.offer) return false;
      setAsking(true);
      return true;
    };
    return together(
      listen(document, "selectionchange", onSelect),
      listen(conversation, "scroll", onScroll),
      onAddSelection(onAdd),
    );
  }, [chat, log]);

  const range = offer?.range;
  useEffect(() => (asking && range ? markRanges("ask-selection", [range]) : undefined), [asking, range]);

  const x = offer?.x;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the open form is wider than the button
  useLayoutEffect(() => {
    const width = chat.current?.clientWidth;
    if (!asking || !offer || !width) return;
    const to = clamp(offer.x + offer.nx - LEFT_PX, width - own.current!.offsetWidth - EDGE_PX);
    if (Math.abs(to - offer.x) >= 1) setOffer({ ...offer, x: to, nx: offer.x + offer.nx - to });
  }, [asking, x]);

  useEffect(() => {
    if (!asking) return;
    const onPress = (event: MouseEvent) => {
      if (!own.current?.contains(event.target as Node)) withdraw();
    };
    return listen(document, "mousedown", onPress);
  });

  const withdraw = () => {
    setAsking(false);
    setOffer(undefined);
    setNote("");
  };
  if (!offer) return null;
  const style = { left: offer.x, top: offer.y, "--nib": `${offer.nx}px` } as React.CSSProperties;
  if (!asking) {
    return (
      <div className="ask-selection" style={style}>
        <button
          type="button"
          title={`Ask about the selected words (${keysOf("add-selection")})`}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => setAsking(true)}
        >
          <OutlineIcon name="chat" size={13} /> Ask {agentName}
        </button>
      </div>
    );
  }
  return (
    <form
      ref={own}
      className={offer.away ? "ask-selection open away" : "ask-selection open"}
      style={style}
      onSubmit={(event) => {
        event.preventDefault();
        onQuote(offer.text, note.trim());
        getSelection()?.removeAllRanges();
        withdraw();
      }}
    >
      <input
        ref={withKeyboard}
        value={note}
        placeholder={`Ask ${agentName}…`}
        aria-label={`Ask ${agentName} about the selection`}
        onChange={(event) => {
          setNote(event.target.value);
          if (offer.away) offer.range.startContainer.parentElement?.scrollIntoView({ block: "center" });
        }}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          event.preventDefault();
          event.stopPropagation();
          withdraw();
        }}
      />
      <button
        type="submit"
        className="btn primary small"
        title="Add the quote and your words to the message box, to edit before sending"
      >
        Add
      </button>
    </form>
  );
}
