import { type KeyboardEvent, type RefObject, useEffect, useRef } from "react";
import { CARDS_EVENT } from "../prompts/useCardKeys";
import { covered } from "../ui/keyboard";
import { jumpsToLatest, matches, typingIn } from "../ui/shortcuts";
import { isIdle } from "../ui/strayKeys";
import { listen } from "../ui/together";
import { nameKeys } from "./askKeys";
import { pressInRows } from "./log/rowKeys";
import type { Follow } from "./log/useFollow";
import { fromView, lastJump, neighbour, show } from "./log/userJump";
import type { Search } from "./log/useSearch";

const SCROLLS: ReadonlySet<string> = new Set(["PageUp", "PageDown", "Home", "End", "ArrowUp", "ArrowDown", " "]);

interface Keys {
  chat: RefObject<HTMLElement | null>;
  log: RefObject<HTMLElement | null>;
  visible: boolean;
  /** Of several chats side by side it has the keys that are pressed nowhere. */
  isPicked: boolean;
  follow: Follow;
  search: Search;
  /** Closes the innermost thing; whether there was one. */
  onEsc(): boolean;
  /** Leads to what the agent asks, and back; whether it asks anything. */
  toAnswer(): boolean;
}

/** The keys of a chat: what it returns hears those pressed inside it. */
export function useKeys({ chat, log, visible, isPicked, follow, search, onEsc, toAnswer }: Keys) {
  const latest = useRef({ follow, search, toAnswer });
  latest.current = { follow, search, toAnswer };
  useEffect(() => {
    if (!visible) return;
    const onKey = (event: globalThis.KeyboardEvent) => {
      const inside = event.target instanceof Node && chat.current?.contains(event.target);
      if (inside || !isPicked || event.defaultPrevented || covered()) return;
      const { follow, search, toAnswer } = latest.current;
      if (jumpsToLatest(event, event.target)) follow.toLatest();
      else if (matches(event, "chat-find") && isIdle(event.target)) search.open(search.query ?? "");
      else if (!matches(event, "answer") || !toAnswer()) return;
      event.preventDefault();
    };
    return listen(window, "keydown", onKey);
  }, [visible, isPicked, chat]);

  useEffect(() => {
    if (!visible) return;
    // Focus moves while the chat goes away, too.
    const view = chat.current!;
    const name = () => nameKeys(view, isPicked);
    const told = [CARDS_EVENT, "focusin", "focusout"];
    for (const event of told) document.addEventListener(event, name);
    // In a tile that grows or shrinks other cards have room.
    const size = new ResizeObserver(name);
    size.observe(view);
    return () => {
      for (const event of told) document.removeEventListener(event, name);
      size.disconnect();
    };
  }, [visible, isPicked, chat]);

  const jumpMessages = (dir: 1 | -1) => {
    const element = log.current!;
    const from = lastJump(element);
    const to = from ? neighbour(element, from, dir) : fromView(element, dir, follow.follows());
    if (to) show(to);
  };
  return (event: KeyboardEvent) => {
    if (pressInRows(event, log.current!) || (SCROLLS.has(event.key) && !typingIn(event.target))) follow.reader();
    const press = event.nativeEvent;
    if (event.defaultPrevented) return;
    if (matches(press, "chat-find")) search.open(search.query ?? "");
    else if (jumpsToLatest(press, event.target)) follow.toLatest();
    else if (matches(press, "answer")) {
      if (!toAnswer()) return;
    } else if (matches(press, "jump-messages")) jumpMessages(event.key === "ArrowUp" ? -1 : 1);
    else if (event.key !== "Escape" || press.isComposing || covered() || !onEsc()) return;
    event.preventDefault();
  };
}
