// The conversation and the message box of every agent, kept while the page lives: a draft survives its view, and a
// message that comes back finds its box also when no view shows it.
import { flushSync } from "react-dom";
import { withoutSigns, written } from "../../shared/pasted";
import type { ComingBack } from "../../shared/unsent";
import { textsFor, wordsFor, wordsLeftFor } from "../prompts/answerDrafts";
import { onAnswerSent } from "../prompts/useHalfMade";
import { onPromptGone, sheetsOf } from "../state/held";
import { offer } from "../ui/keyboard";
import { qm } from "../ui/qm";
import { toast } from "../ui/toasts";
import { type Box, createBox } from "./composer/box";
import { messageCardFor } from "./parts";
import { createTalk, type Talk } from "./talk";
import { keepBack, keepBox, keepToo, keepWhile, recallUnsent } from "./unsent";

export interface AgentChat {
  talk: Talk;
  box: Box;
  /** How many views show it. */
  views: number;
}

const chats = new Map<string, AgentChat>();
let hears = false;

const REFUSED =
  "The agent's program gave this message back: a hook refused it, a menu was in its way, or the program broke down. The terminal tells more.";

/** Somebody answers in another window or a terminal, or the turn ends, while the person writes on a card. */
export function goOnInBox(agentId: string, words: string): void {
  if (!words) return;
  const { box } = chatOf(agentId);
  box.add(written(words));
  toast("The card that you were writing on is gone. Your words stand in the message box.");
  // Before the next key; until the card has left the page, its own field has the keyboard.
  queueMicrotask(() => {
    flushSync(() => {});
    offer(agentId);
  });
}

function listen(): void {
  if (hears) return;
  hears = true;
  onPromptGone((id, sheet) => goOnInBox(id, wordsLeftFor(sheet)));
  keepToo((id) => sheetsOf(id).map(wordsFor).filter(Boolean).join("\n"));
  onAnswerSent((sheet, sending) => {
    const asked = [...chats].find(([id]) => sheetsOf(id).includes(sheet));
    if (!asked) return;
    const over = sending.then(
      () => {},
      () => {},
    );
    for (const words of textsFor(sheet))
      void keepWhile(asked[0], asked[1].box, { words: written(words), quotes: [], attachments: [] }, over);
  });
  qm.onChatItems((id, session, items) => chats.get(id)?.talk.onItems(session, items));
  qm.onChatReset((id) => chats.get(id)?.talk.onReset());
  qm.onBtw((id, btw) => chats.get(id)?.talk.onBtw(btw));
  qm.onChatUnsaid((id, text, reason) => chats.get(id)?.talk.onUnsaid(text, reason));
  qm.onComposerPrefill((agentId, text, reason, id = "") => comeBack(agentId, { id, text, reason }));
}

/** What came back to this page. While it begins, it may be told of the same twice. */
const back = new Set<string>();

/** Without what a view made, and has still: nobody typed that. */
const typedIn = (text: string) => {
  const lines = messageCardFor(withoutSigns(text)) ? [] : text.split("\n");
  return lines.filter((line) => !messageCardFor(withoutSigns(line))).join("\n");
};

/** Puts into the box what was stopped, refused or taken back. */
function comeBack(agentId: string, what: ComingBack): void {
  const { id, reason } = what;
  if (id && back.has(id)) return;
  back.add(id);
  const { talk, box } = chatOf(agentId);
  const text = typedIn(what.text);
  if (text.trim()) {
    // Only where the rewind was asked for does the person expect their draft to make room.
    if (reason === "rewind" && talk.rewound()) box.replace(text);
    else box.comeBack(text, reason === "queue");
    if (reason === "refused") talk.tell(REFUSED);
    offer(agentId);
  }
  void keepBack(agentId, box, what);
}

export function chatOf(agentId: string): AgentChat {
  listen();
  const known = chats.get(agentId);
  if (known) return known;
  const chat: AgentChat = { talk: createTalk(agentId, qm), box: createBox(), views: 0 };
  chats.set(agentId, chat);
  keepBox(agentId, chat.box);
  return chat;
}

/** Brings back what a window that is gone, or this one before it was loaded anew, had in its boxes. */
export function recallBoxes(): void {
  // What comes back from now on is told to this page.
  listen();
  recallUnsent((agentId) => chatOf(agentId).box, comeBack);
}

/** A view stands for the agent; returns what to call when it goes. */
export function enter(chat: AgentChat): () => void {
  chat.views++;
  return () => {
    chat.views--;
    if (!chat.views) chat.talk.close();
  };
}
