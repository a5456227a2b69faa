/*
 * Draws the pair of arrows that go from one of the person's messages to the one before or after
 * it. After mounting, it finds the message and its log through the DOM and listens on the message.
 * The pointer or the focus coming in works out the place, which sets the titles and which arrow is
 * disabled. A click looks both elements up again and shows the neighbour, if there is one.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { listen, together } from "../../ui/together";
import { neighbour, place, show } from "../log/userJump";

const WAYS = [
  { dir: -1, sign: "▲", label: "Previous message you sent", key: "Alt+↑" },
  { dir: 1, sign: "▼", label: "Next message you sent", key: "Alt+↓" },
] as const;

/** Two arrows beside one of the person's messages. Where it stands is worked out when the pointer or the focus comes. */
export function JumpButtons() {
  const own = useRef<HTMLSpanElement>(null);
  // Until the first look this is 0 of 0, which disables both arrows: 0 <= 1 for up, 0 <= 0 for
  // down.
  const [{ at, of }, setPlace] = useState({ at: 0, of: 0 });
  const around = () => {
    const message = own.current?.closest<HTMLElement>("[data-user-msg]");
    const log = message?.closest<HTMLElement>(".chat-log");
    return message && log ? { message, log } : undefined;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: listens once for as long as the message stands
  useLayoutEffect(() => {
    const found = around();
    // Outside a message or a log there is nothing to listen on, and the arrows stay disabled.
    if (!found) return;
    const { message, log } = found;
    const look = () => setPlace(place(log, message));
    return together(listen(message, "pointerenter", look), listen(message, "focusin", look));
  }, []);

  const go = (dir: 1 | -1) => {
    const found = around();
    const next = found && neighbour(found.log, found.message, dir);
    if (next) show(next);
  };
  return (
    <span className="stack msg-jump" ref={own}>
      {WAYS.map(({ dir, sign, label, key }) => (
        <button
          key={dir}
          type="button"
          className="lifts brightens"
          aria-label={label}
          title={`${label}${of ? ` (${at} of ${of})` : ""} · ${key}`}
          disabled={dir < 0 ? at <= 1 : at <= 0 || at >= of}
          onClick={() => go(dir)}
        >
          {sign}
        </button>
      ))}
    </span>
  );
}
