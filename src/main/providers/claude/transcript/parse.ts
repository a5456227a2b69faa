// One line of a transcript, as the chat shows it.
import type { ChatItem, QueueItem } from "../../../../shared/chat";
import { unwrapPasted } from "../../../../shared/pasted";
import { claudeCalls } from "../calls";
import { type Json, numberOf, recordOf, textOf } from "../json";
import { readFailure } from "./denial";
import { hookNote } from "./hookNote";
import { isTaskNotification, parseHandback, typedText, userText } from "./userText";

export interface ParseOptions {
  /** The line is from a subagent's own file, all of whose lines are marked as a side chain. */
  subagent?: boolean;
}

/** A larger picture is not carried: one screenshot must not swell every push of the chat. */
const MAX_IMAGE_CHARS = 6 * 1024 * 1024;
const QUEUE_OPS: ReadonlySet<unknown> = new Set<QueueItem["op"]>(["enqueue", "dequeue", "remove", "popAll"]);
const QUEUE_ID_LENGTH = 24;
/** A skill that the person called is theirs, too, but written down in markup. */
const SKILL = /^<command-message>[^<]*<\/command-message>\s*<command-name>/;
/** Marks the result of a tool call that the program didn't make. */
const REFUSED = /^<tool_use_error>(.*)<\/tool_use_error>$/s;

export const blocksOf = (content: unknown): Json[] => (Array.isArray(content) ? content.map(recordOf) : []);

/** The texts of a message's content, whether it is one text or a list of blocks. */
export function textsOf(content: unknown): string[] {
  if (typeof content === "string") return [content];
  return blocksOf(content).flatMap((block) => (block.type === "text" && textOf(block.text)) || []);
}

/** The chat items of one record; the program's bookkeeping has none. */
export function itemsOf(record: Json, { subagent = false }: ParseOptions = {}): ChatItem[] {
  if (record.isSidechain === true && !subagent) return [];
  const at = Date.parse(textOf(record.timestamp) ?? "") || 0;
  const id = textOf(record.uuid) || String(at);
  const { content } = recordOf(record.message);

  if (record.isMeta === true) {
    const report = record.type === "user" && parseHandback(textsOf(content).join("\n"));
    return report ? [{ kind: "subagent-report", id, at, ...report }] : [];
  }
  switch (record.type) {
    case "attachment":
      return attachmentItems(id, at, recordOf(record.attachment));
    case "queue-operation":
      return queueItems(at, record);
    case "system":
      return systemItems(id, at, record);
    case "user":
      if (record.isCompactSummary === true) return summary(id, at, textsOf(content).join("\n").trim());
      return userContent(id, at, content, record);
    case "assistant":
      if (isFiller(recordOf(record.message))) return [];
      return blocksOf(content).flatMap((block, place) => replyBlock(`${id}:${place}`, at, block));
    default:
      return [];
  }
}

function attachmentItems(id: string, at: number, attachment: Json): ChatItem[] {
  if (attachment.type === "hook_additional_context") {
    const note = hookNote(id, at, attachment);
    return note ? [note] : [];
  }
  if (attachment.type !== "queued_command") return [];
  // A queued message or the news of a task that went into the running turn.
  const { kind } = recordOf(attachment.origin);
  const items = userContent(id, at, attachment.prompt, attachment);
  if (kind === "human" || kind === "task-notification") return items;
  // A shell command that the person stopped reaches the agent this way, too, without an origin.
  return items.filter((item) => item.kind === "shell");
}

/** `about` is the record that the content stands in. */
function userContent(id: string, at: number, content: unknown, about: Json = {}): ChatItem[] {
  if (typeof content === "string") return saidText(id, at, content, about);
  return blocksOf(content).flatMap((block, place) => userBlock(`${id}:${place}`, at, block, about));
}

/** The program tells which texts are the person's: markup that they quote makes none of them its own. */
function saidText(id: string, at: number, raw: string, { origin }: Json): ChatItem[] {
  const isTyped = recordOf(origin).kind === "human" && !SKILL.test(raw);
  return (isTyped ? typedText : userText)(id, at, raw);
}

function queueItems(at: number, { operation, content }: Json): ChatItem[] {
  if (!QUEUE_OPS.has(operation)) return [];
  const op = operation as QueueItem["op"];
  const raw = textOf(content) ?? "";
  // The program's own notices wait in the queue, too: they keep their place, but are nobody's message.
  const text = parseHandback(raw) || isTaskNotification(raw) ? "" : unwrapPasted(raw).trim();
  return [{ kind: "queue", id: `queue-${at}-${op}-${raw.slice(0, QUEUE_ID_LENGTH)}`, at, op, text }];
}

function systemItems(id: string, at: number, record: Json): ChatItem[] {
  const { subtype, content, compactMetadata } = record;
  // Some of the program's own commands leave their name and their output this way.
  if (subtype === "local_command") return userText(id, at, textOf(content) ?? "");
  // An unknown command of the person's stands nowhere else.
  if (subtype === "informational" && /^(?:Unknown command|Args from unknown skill): /.test(textOf(content) ?? "")) {
    return [{ kind: "note", id, at, text: content as string, event: "command", tone: "bad" }];
  }
  // A scheduled prompt begins a turn. The chat doesn't show it: nobody said it.
  if (subtype === "scheduled_task_fire") {
    const [key = "", detail = ""] = [textOf(record.taskId), textOf(record.prompt)];
    return [{ kind: "note", id, at, text: "", event: "monitor", key, detail, ended: true }];
  }
  if (subtype !== "compact_boundary") return [];
  const base = textOf(content) || "Conversation compacted";
  return [{ kind: "note", id, at, text: compactNote(base, recordOf(compactMetadata)), event: "compact" }];
}

const summary = (id: string, at: number, detail: string): ChatItem[] =>
  detail ? [{ kind: "note", id, at, text: "Conversation summary", detail, event: "compact" }] : [];

/** The note of a compaction, with what it saved when the program said so. */
export function compactNote(base: string, metadata: Json): string {
  const [before, after] = [numberOf(metadata.preTokens), numberOf(metadata.postTokens)];
  if (before === undefined || after === undefined) return base;
  const thousands = (tokens: number) => `${Math.round(tokens / 1_000)}k`;
  const duration = numberOf(metadata.durationMs);
  const about = [textOf(metadata.trigger), duration === undefined ? "" : `${Math.round(duration / 1_000)}s`];
  const extra = about.filter(Boolean).join(", ");
  return `${base} · ${thousands(before)} → ${thousands(after)} tokens${extra && ` (${extra})`}`;
}

function userBlock(id: string, at: number, block: Json, about: Json): ChatItem[] {
  if (block.type === "text") return saidText(id, at, textOf(block.text) ?? "", about);
  if (block.type === "image") {
    const mediaType = textOf(recordOf(block.source).media_type) || "image/png";
    return [{ kind: "image", id, at, mediaType, src: pictureOf(block) }];
  }
  if (block.type !== "tool_result") return [];
  const inside = blocksOf(block.content);
  const pictures = inside.filter(({ type }) => type === "image");
  // Tools that a search found: the program's earlier versions wrote them so themselves.
  const tools = inside.flatMap((one) =>
    one.type === "tool_reference" ? `<function>${textOf(one.tool_name) ?? ""}</function>` : [],
  );
  const text = [...textsOf(block.content), ...tools].join("\n");
  return [
    {
      kind: "tool-result",
      id,
      at,
      toolUseId: textOf(block.tool_use_id) ?? "",
      ...(block.is_error === true ? readFailure(about, text.replace(REFUSED, "$1")) : { text }),
      isError: block.is_error === true,
      ...(pictures.length > 0 && { images: pictures.map(pictureOf) }),
    },
  ];
}

function pictureOf({ source }: Json): string {
  const { type, media_type, data } = recordOf(source);
  if (type !== "base64" || typeof data !== "string" || !data || data.length > MAX_IMAGE_CHARS) return "";
  return `data:${textOf(media_type) || "image/png"};base64,${data}`;
}

/** The program puts this in place of a missing reply when it resumes a conversation, and doesn't show it either. */
const isFiller = ({ model, content }: Json) =>
  model === "<synthetic>" && textsOf(content).join("") === "No response requested.";

function replyBlock(id: string, at: number, block: Json): ChatItem[] {
  if (block.type === "text") {
    const text = textOf(block.text) ?? "";
    return text.trim() ? [{ kind: "assistant", id, at, text }] : [];
  }
  if (block.type === "thinking") return [{ kind: "thinking", id, at }];
  if (block.type !== "tool_use") return [];
  const call = { id: textOf(block.id) ?? "", name: textOf(block.name) ?? "", args: recordOf(block.input) };
  return claudeCalls
    .translate(call)
    .map(({ id: toolUseId, name, input }) => ({ kind: "tool", id, at, toolUseId, name, input }));
}
