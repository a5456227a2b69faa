// Fenced blocks that a component draws. Who draws which language is said from outside, by the table of views.
import type { ComponentType, ReactNode } from "react";
import { fenceOf } from "../code/buttons";

export interface BlockProps {
  /** What stands in the block. It changes while the reply grows; the component stays. */
  text: string;
  /** Its fence has an end: it isn't still being written. */
  closed: boolean;
  agentId: string;
  /** The reply's id in its conversation; missing where the text is no reply in one. */
  reply?: string;
  /** Names the block among all of that conversation. */
  place?: string;
  /** The ordinary code block, for what can't be drawn. */
  code: ReactNode;
}

type BlockViews = Readonly<Record<string, ComponentType<BlockProps>>>;

declare module "../../state/views" {
  interface View {
    /** Draws fenced blocks in texts, by their language. */
    blocks?: BlockViews;
  }
}

const views = new Map<string, ComponentType<BlockProps>>();

/** Called once, before the first text is drawn. */
export function fillBlocks(all: readonly BlockViews[]): void {
  for (const [language, View] of all.flatMap((some) => Object.entries(some))) views.set(language, View);
}

export interface Block {
  View: ComponentType<BlockProps>;
  /** Its language, and how many of that stand before it. */
  key: string;
  /** Stands in the text where the component draws. */
  holder: HTMLElement;
  pre: HTMLElement;
  text: string;
  closed: boolean;
}

const HOLDER = "md-block";

/** What a component draws is changed by nobody else. */
export const isDrawn = (element: Element): boolean => element.closest(`.${HOLDER}`) !== null;

const FENCE = /^(?:[ \t>]|[-*+][ \t]|\d+[.)][ \t])*(`{3,}|~{3,})(.*)$/gm;

interface Fenced {
  /** What stands behind its fence: the language. */
  info: string;
  text: string;
  closed: boolean;
}

/** The fenced blocks of a text. It may break off inside the last. */
export function fencedIn(text: string): Fenced[] {
  const found: Fenced[] = [];
  let open = "";
  let from = 0;
  for (const { 0: line, 1: fence = "", 2: rest = "", index } of text.matchAll(FENCE)) {
    if (!open) {
      if (fence.startsWith("`") && rest.includes("`")) continue;
      open = fence;
      from = index + line.length + 1;
      found.push({ info: rest.trim(), text: text.slice(from), closed: false });
    } else if (fence.startsWith(open) && !rest.trim()) {
      Object.assign(found.at(-1)!, { text: text.slice(from, index), closed: true });
      open = "";
    }
  }
  return found;
}

/**
 * Takes the blocks that a component draws out of a text that isn't in the page yet, and leaves their holders there.
 * `source` is the text in Markdown.
 */
export function takeBlocks(root: DocumentFragment, source: string): Block[] {
  if (!views.size) return [];
  const counts = new Map<string, number>();
  const codes = [...root.querySelectorAll<HTMLElement>('pre > code[class*="language-"]')];
  return codes.flatMap((code) => {
    const language = fenceOf(code);
    const View = views.get(language);
    if (!View) return [];
    const count = counts.get(language) ?? 0;
    counts.set(language, count + 1);
    const pre = code.parentElement!;
    const holder = document.createElement("div");
    holder.className = HOLDER;
    pre.replaceWith(holder);
    const closed = code !== codes.at(-1) || fencedIn(source).at(-1)?.closed !== false;
    return { View, key: `${language}/${count}`, holder, pre, text: code.textContent, closed };
  });
}

/** A block that was drawn before goes on in its old holder: what the person does there outlives that the text grows. */
export function goOn(block: Block, before: readonly Block[], root: DocumentFragment): Block {
  const known = before.find(({ key }) => key === block.key);
  if (!known) return block;
  if (root.contains(block.holder)) block.holder.replaceWith(known.holder);
  const same = known.text === block.text && known.closed === block.closed;
  return same ? known : { ...block, holder: known.holder };
}
