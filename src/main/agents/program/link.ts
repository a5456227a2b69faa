// Messages between two processes over a pipe: quicker than those of the system's own channel, which a key would wait for.

import type { Duplex } from "node:stream";

/**
 * Gives what sends a message, and a text along with it that isn't taken apart. Its code runs in the helpers, too: it may
 * use nothing from outside. There is little of it: a key comes after a rest, when each step costs far more than usual.
 */
export function openLink<Sent extends object, Heard extends object>(
  pipe: Duplex,
  hear: (message: Heard, text: string) => void,
): (message: Sent, text?: string) => void {
  /** What came of a message that isn't whole yet: its first line, then what that told, and the text behind it. */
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
      // Each in a turn of its own: whoever waits for one hears of it before the next, and a fault stops no other.
      waiting++;
      process.nextTick(tell, ...whole);
    }
  });

  return (message, text = "") => {
    if (pipe.writable) pipe.write(`${JSON.stringify([text.length, message])}\n${text}`);
  };
}
