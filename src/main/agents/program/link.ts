// Messages between two processes over a pipe: quicker than those of the system's own channel, which a key would wait for.

import type { Duplex } from "node:stream";

/**
 * Gives the function that sends a message, with a text that isn't parsed. This code runs in the helpers, too: it may use
 * nothing from outside. It is short on purpose: after a rest of the processor, each step delays a key noticeably.
 */
export function openLink<Sent extends object, Heard extends object>(
  pipe: Duplex,
  hear: (message: Heard, text: string) => void,
): (message: Sent, text?: string) => void {
  /** The parts of a message that isn't whole yet: its first line, then the parsed message and its text. */
  let line = "";
  let message: Heard | undefined;
  let text = "";
  let missing = 0;
  let waiting = 0;
  const tell = (message: Heard, text: string) => {
    waiting--;
    hear(message, text);
  };

  pipe.setEncoding("utf8");
  pipe.on("data", (piece: string) => {
    for (let rest = piece; rest; ) {
      if (!message) {
        const end = rest.indexOf("\n");
        if (end < 0) {
          line += rest;
          return;
        }
        [missing, message] = JSON.parse(line + rest.slice(0, end)) as [number, Heard];
        line = "";
        rest = rest.slice(end + 1);
      }
      const more = rest.slice(0, missing);
      rest = rest.slice(missing);
      text += more;
      missing -= more.length;
      if (missing > 0) return;
      const whole = [message, text] as const;
      message = undefined;
      text = "";
      if (!waiting && !rest) return hear(...whole);
      // Each message gets a turn of the loop: code that waits for it runs before the next, and a fault stops no other.
      waiting++;
      process.nextTick(tell, ...whole);
    }
  });

  return (message, text = "") => {
    if (pipe.writable) pipe.write(`${JSON.stringify([text.length, message])}\n${text}`);
  };
}
