// The one text that a message is sent as. `read.ts` takes it apart again: every prefix and line break here is a format.
import { mentionText } from "../../ui/paths";

export interface Quote {
  text: string;
  /** What the person wrote about it. */
  note: string;
}

export interface PageView {
  label: string;
  w: number;
  h: number;
}

/** Something another view offered: its words, and where its picture was saved. */
interface Pick {
  text: string;
  path?: string;
  view?: PageView;
}

export interface MessageParts {
  quotes: readonly Quote[];
  /** Paths of the attached files. */
  files: readonly string[];
  picks: readonly Pick[];
  words: string;
}

export const VIEW = "View: ";
export const PICTURE = "Picture of it: ";

const mention = (path: string) => mentionText([path]).trim();
const blocks = (...parts: string[]) => parts.filter(Boolean).join("\n\n");

function quoteText({ text, note }: Quote): string {
  const lines = text.split("\n").map((line) => `> ${line}`.trimEnd());
  return blocks(lines.join("\n"), note.trim());
}

/** A view that all were picked in stands once, above them. */
function pickedMessage(picks: readonly Pick[]): string {
  const items = picks.map(({ text, path, view }) => ({
    text: path ? `${text}\n${PICTURE}${mention(path)}` : text,
    view: view ? `${VIEW}${view.label} ${view.w}×${view.h}` : "",
  }));
  const shared = items[0]?.view;
  if (shared && items.every(({ view }) => view === shared)) return `${shared}\n${blocks(...items.map((i) => i.text))}`;
  return blocks(...items.map(({ text, view }) => (view ? `${view}\n${text}` : text)));
}

export function composeMessage({ quotes, files, picks, words }: MessageParts): string {
  const mentions = files.map(mention).join(" ");
  const picked = pickedMessage(picks);
  const said = words.trim();
  const body = picked ? blocks(mentions, picked, said) : [mentions, said].filter(Boolean).join("\n");
  return blocks(...quotes.map(quoteText), body);
}
