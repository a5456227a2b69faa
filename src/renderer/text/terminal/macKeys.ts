// The editing keys of a Mac as the bytes that a shell reads.

const COMMAND: Readonly<Record<string, string>> = { ArrowLeft: "\x01", ArrowRight: "\x05", Backspace: "\x15" };
const OPTION: Readonly<Record<string, string>> = { ArrowLeft: "\x1bb", ArrowRight: "\x1bf", Backspace: "\x1b\x7f" };

type Press = Pick<KeyboardEvent, "type" | "key" | "ctrlKey" | "shiftKey" | "metaKey" | "altKey">;

export function macKeySequence({ type, key, ctrlKey, shiftKey, metaKey, altKey }: Press): string | null {
  if (type !== "keydown" || ctrlKey || shiftKey || metaKey === altKey) return null;
  return (metaKey ? COMMAND : OPTION)[key] ?? null;
}
