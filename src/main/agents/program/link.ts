// Messages between two processes over a pipe: quicker than those of the system's own channel, which a key would wait for.

import type { Duplex } from "node:stream";

/**
 * Gives what sends a message, and a text along with it that isn't taken apart. Its code runs in the helpers, too: it may
 * use nothing from outside.
 */
export function openLink<Sent extends object, Heard extends object>(
  pipe: Duplex,
  hear: (message: Heard, text: string) => void,
): (message: Sent, text?: string) => void {
  const HEAD = 4;
  /** What came and isn't whole yet. */
  let pieces: Buffer[] = [];
  let come = 0;
  let needed = HEAD;

  pipe.on("data", (piece: Buffer) => {
    pieces.push(piece);
    come += piece.length;
    if (come < needed) return;
    let rest = pieces.length === 1 ? piece : Buffer.concat(pieces);
    for (needed = HEAD; rest.length >= needed; needed = HEAD) {
      needed += rest.readUInt32LE(0);
      if (rest.length < needed) break;
      const frame = rest.toString("utf8", HEAD, needed);
      rest = rest.subarray(needed);
      const end = frame.indexOf("\n");
      // Each in a turn of its own: whoever waits for one hears of it before the next, and a fault stops no other.
      process.nextTick(hear, JSON.parse(frame.slice(0, end)), frame.slice(end + 1));
    }
    pieces = [rest];
    come = rest.length;
  });

  return (message, text = "") => {
    if (!pipe.writable) return;
    const frame = `${JSON.stringify(message)}\n${text}`;
    const bytes = Buffer.allocUnsafe(HEAD + Buffer.byteLength(frame));
    bytes.writeUInt32LE(bytes.length - HEAD, 0);
    bytes.write(frame, HEAD);
    pipe.write(bytes);
  };
}
