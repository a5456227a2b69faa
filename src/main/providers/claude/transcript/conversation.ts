// The lines of a transcript form a tree: a rewind goes on from an earlier line, and the lines that it left behind stay
// in the file. The chat shows the branch that ends with the newest message.
import type { ChatItem } from "../../../../shared/chat";
import type { Line } from "../../../base/growingFile";
import { hasPicture, trimImages, withoutPicture } from "../../trimPictures";
import { parseJson, recordOf, textOf } from "../json";
import { blocksOf, itemsOf, type ParseOptions } from "./parse";
import { RESUMES_FROM } from "./resumeBefore";

export interface TranscriptNode {
  /** Where its line begins in the file. */
  at: number;
  /** Empty for a change to the queue of waiting messages, which has no place in the tree. */
  uuid: string;
  parent?: string;
  message: boolean;
  /** Shared by the lines of one reply of the model. */
  reply: string;
  /** The tool calls it makes, and those it answers. */
  uses: string[];
  results: string[];
  items: ChatItem[];
}

/** The node of a line; nothing for the program's bookkeeping, which fills most of a file and isn't parsed. */
export function lineNode({ text, at }: Line, options: ParseOptions = {}): TranscriptNode | undefined {
  if (!text.includes('"uuid"') && !text.includes('"queue-operation"')) return undefined;
  const record = recordOf(parseJson(text));
  const uuid = textOf(record.uuid) ?? "";
  if (!uuid && record.type !== "queue-operation") return undefined;
  const { type } = record;
  const message = recordOf(record.message);
  const blocks = blocksOf(message.content);
  const ids = (kind: string, key: string) =>
    blocks.flatMap((block) => (block.type === kind && textOf(block[key])) || []);
  // After a compaction that kept messages word for word, the older conversation is reached through the last of them.
  const kept = recordOf(recordOf(record.compactMetadata).preservedSegment).tailUuid;
  return {
    at,
    uuid,
    parent: textOf(record.parentUuid) || textOf(kept) || textOf(record.logicalParentUuid) || undefined,
    message:
      RESUMES_FROM in record ||
      ((type === "user" || type === "assistant") && (options.subagent === true || record.isSidechain !== true)),
    reply: (type === "assistant" && (textOf(record.requestId) || textOf(message.id))) || "",
    uses: ids("tool_use", "id"),
    results: ids("tool_result", "tool_use_id"),
    items: itemsOf(record, options),
  };
}

/** Whether the conversation can be cut before a message: what follows answers no tool call from before. */
export const canBeginWith = (message: TranscriptNode, before: TranscriptNode): boolean =>
  message.reply ? message.reply !== before.reply : message.results.length === 0;

/** How many nodes keep their pictures; the chat keeps fewer still. */
const MAX_PICTURED = 48;

interface Shown {
  nodes: TranscriptNode[];
  items: ChatItem[];
  /** The branch has earlier lines, which aren't held. */
  hasEarlier: boolean;
}

export class Conversation {
  /** The file's first line is held. */
  begins = true;
  /** Lines of abandoned branches may be missing. */
  private sparse = false;
  /** In file order. */
  private nodes: TranscriptNode[] = [];
  private readonly byId = new Map<string, TranscriptNode>();
  private linked = false;
  private pictured: TranscriptNode[] = [];

  /** Adds lines from the file's end. */
  add(nodes: TranscriptNode[]): void {
    this.enter(nodes);
    for (const node of nodes) this.nodes.push(node);
    this.pictured.push(...nodes.filter(({ items }) => items.some(hasPicture)));
    for (const node of this.pictured.splice(0, this.pictured.length - MAX_PICTURED)) dropPictures(node);
  }

  /** Adds the lines that stand in front of those held. */
  addBefore(nodes: TranscriptNode[]): void {
    this.enter(nodes);
    this.nodes = [...nodes, ...this.nodes];
    const older = nodes.filter(({ items }) => items.some(hasPicture));
    const room = MAX_PICTURED - this.pictured.length;
    for (const node of older.splice(0, older.length - room)) dropPictures(node);
    this.pictured.unshift(...older);
  }

  private enter(nodes: TranscriptNode[]) {
    for (const node of nodes) {
      if (node.uuid) this.byId.set(node.uuid, node);
      if (node.parent) this.linked = true;
    }
  }

  /** A conversation that holds the same lines and goes its own way. */
  copy(): Conversation {
    const copy = new Conversation();
    copy.add(this.nodes);
    copy.begins = this.begins;
    copy.sparse = this.sparse;
    return copy;
  }

  shown(): Shown {
    const { chain, hasEarlier } = this.branch();
    const nodes = chain ? this.withPieces(chain) : this.nodes;
    return { nodes, items: trimImages(withOwnIds(nodes.flatMap(({ items }) => items))), hasEarlier };
  }

  /** Keeps only the shown branch: an abandoned one can be longer than everything else. */
  dropUnshown(): void {
    this.keep(new Set(this.shown().nodes));
    this.sparse = true;
  }

  /** Keeps the newest `want` items or somewhat more; gives where the first kept line begins. */
  cutTo(want: number): number | undefined {
    const { nodes } = this.shown();
    let count = 0;
    let first: TranscriptNode | undefined;
    for (const node of nodes.toReversed()) {
      if (first && count >= want && node.message && canBeginWith(first, node)) {
        const { at } = first;
        this.keep(new Set(this.nodes.filter((held) => held.at >= at)));
        this.begins = false;
        return at;
      }
      count += node.items.length;
      if (node.message) first = node;
    }
    return undefined;
  }

  private keep(kept: ReadonlySet<TranscriptNode>) {
    for (const node of this.nodes) if (!kept.has(node)) this.byId.delete(node.uuid);
    this.nodes = this.nodes.filter((node) => kept.has(node));
    this.pictured = this.pictured.filter((node) => kept.has(node));
  }

  /** The newest message and all lines that it follows; without links between the lines there is no branch. */
  private branch(): { chain?: Set<TranscriptNode>; hasEarlier: boolean } {
    if (!this.linked) return { hasEarlier: false };
    const chain = new Set<TranscriptNode>();
    // If all lines are held, a missing parent was lost, with a line that broke off or was cut out.
    const complete = this.begins && !this.sparse;
    // Some messages stand in other lines, such as one that went into a running turn.
    let node = this.nodes.findLast(({ uuid, message, items }) => uuid && (message || items.length > 0));
    let parent: string | undefined;
    while (node && !chain.has(node)) {
      chain.add(node);
      parent = node.parent;
      if (parent === undefined) break;
      node = this.byId.get(parent) ?? (complete ? this.messageBefore(node) : undefined);
    }
    return { chain, hasEarlier: !node && !complete };
  }

  private messageBefore(node: TranscriptNode): TranscriptNode | undefined {
    return this.nodes.slice(0, this.nodes.indexOf(node)).findLast(({ message }) => message);
  }

  /**
   * The chain runs through one of several parallel tool calls alone: the other pieces of the same reply hang beside
   * it, with their results and what hooks said to those.
   */
  private withPieces(chain: ReadonlySet<TranscriptNode>): TranscriptNode[] {
    const replies = new Set<string>();
    const uses = new Set<string>();
    for (const node of chain) {
      if (node.reply) replies.add(node.reply);
      for (const use of node.uses) uses.add(use);
    }
    const beside = new Set<string>();
    return this.nodes.filter((node) => {
      if (!node.uuid || chain.has(node)) return true;
      const { uuid, message, reply, results, parent } = node;
      const belongs = message
        ? replies.has(reply) || (results.length > 0 && results.every((id) => uses.has(id)))
        : parent !== undefined && beside.has(parent);
      if (!belongs) return false;
      beside.add(uuid);
      for (const use of node.uses) uses.add(use);
      return true;
    });
  }
}

function dropPictures(node: TranscriptNode) {
  node.items = node.items.map((item) => (hasPicture(item) ? withoutPicture(item) : item));
}

/** Two changes of the queue can fall into one millisecond and look the same. */
function withOwnIds(items: ChatItem[]): ChatItem[] {
  const times = new Map<string, number>();
  return items.map((item) => {
    if (item.kind !== "queue") return item;
    const time = (times.get(item.id) ?? 0) + 1;
    times.set(item.id, time);
    return time === 1 ? item : { ...item, id: `${item.id}-${time}` };
  });
}
