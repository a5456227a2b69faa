/*
 * Keeps one conversation between calls: each call reads on in the file, adds the nodes of the new
 * lines, and a restart begins with an empty conversation.
 */
import type { ChatItem } from "../../../../shared/chat";
import { GrowingFile } from "../../../base/growingFile";
import { singleFlight } from "../../../base/once";
import { Conversation, lineNode } from "./conversation";
import type { ParseOptions } from "./parse";

/** Reads a whole conversation; asked again, only what was added. */
export function wholeConversation(path: string, options: ParseOptions = {}): () => Promise<ChatItem[]> {
  const file = new GrowingFile(path);
  let conversation = new Conversation();
  let items: ChatItem[] = [];
  return singleFlight(async () => {
    let changed = false;
    const restart = () => {
      conversation = new Conversation();
      changed = true;
    };
    await file.readOn(restart, (lines) => {
      conversation.add(lines.flatMap((line) => lineNode(line, options) ?? []));
      changed = true;
    });
    // When neither callback ran, the caller gets the same array as last time, so it must not be
    // changed in place.
    if (changed) ({ items } = conversation.shown());
    return items;
  });
}
