import { setTimeout as pause } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { inTurn } from "../../shared/inTurn";
import type { PreviewInput } from "../../shared/preview";
import type { Session } from "../protocol";
import type { Pictures } from "./pictures";

type MouseEvent = Protocol.Input.DispatchMouseEventRequest;

const BUTTONS = { none: 0, left: 1, right: 2, middle: 4 };
/** Keys that write nothing but have a text all the same. */
const TEXTS: Record<string, string> = { Enter: "\r" };
/** Held keys that make a key a command. */
const COMMANDING = 2 | 4;

/** A page that asks something answers no event before it has its answer. */
const MOST_MS = 1_000;

/** Passes on what the person does with mouse and keyboard. Of moves that come too quickly only the last one counts. */
export function createInput(
  session: Session,
  { meanwhile }: Pick<Pictures, "meanwhile">,
): (input: PreviewInput) => Promise<void> {
  let buttons = 0;
  const queue = inTurn();
  /** The move that is next, unless another one takes its place. */
  let next: { event: MouseEvent } | undefined;

  /** One after the other: a press that overtakes its move misses what stands in a frame of another site, a key its field. */
  function pass(send: () => Promise<unknown>): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const act = () => {
        const done = send().then(resolve, reject);
        return Promise.race([done, pause(MOST_MS, undefined, { ref: false })]);
      };
      queue(() => meanwhile(act)).catch(reject);
    });
  }

  function move(event: MouseEvent): void {
    if (next) {
      next.event = event;
      return;
    }
    const own = { event };
    next = own;
    pass(() => {
      if (next === own) next = undefined;
      return session.send("Input.dispatchMouseEvent", own.event);
    }).catch(() => {});
  }

  return async (input) => {
    switch (input.kind) {
      case "mouse": {
        const { does, x, y, button, clicks, held: modifiers } = input;
        const at = { x, y, modifiers };
        if (does === "move") return move({ type: "mouseMoved", ...at, button, buttons });
        next = undefined;
        if (does === "down") buttons |= BUTTONS[button];
        else buttons &= ~BUTTONS[button];
        const type = does === "down" ? "mousePressed" : "mouseReleased";
        const event: MouseEvent = { type, ...at, button, buttons, clickCount: clicks };
        await pass(() => session.send("Input.dispatchMouseEvent", event));
        return;
      }
      case "wheel": {
        const { x, y, dx, dy, held: modifiers } = input;
        const turn = { type: "mouseWheel", x, y, deltaX: dx, deltaY: dy, modifiers, buttons } as const;
        await pass(() => session.send("Input.dispatchMouseEvent", turn));
        return;
      }
      case "key": {
        const { does, key, code, keyCode, repeat, held: modifiers } = input;
        const text = does === "down" && !(modifiers & COMMANDING) ? (key.length === 1 ? key : TEXTS[key]) : undefined;
        const event: Protocol.Input.DispatchKeyEventRequest = {
          type: does === "up" ? "keyUp" : text ? "keyDown" : "rawKeyDown",
          ...{ key, code, modifiers, text, autoRepeat: repeat },
          windowsVirtualKeyCode: keyCode,
          nativeVirtualKeyCode: keyCode,
        };
        await pass(() => session.send("Input.dispatchKeyEvent", event));
        return;
      }
      case "text":
        await pass(() => session.send("Input.insertText", { text: input.text }));
        return;
      case "compose": {
        const end = input.text.length;
        const text = { text: input.text, selectionStart: end, selectionEnd: end };
        await pass(() => session.send("Input.imeSetComposition", text));
        return;
      }
      case "edit": {
        const event = { type: "rawKeyDown" as const, commands: [input.command] };
        await pass(() => session.send("Input.dispatchKeyEvent", event));
        return;
      }
      default:
        input satisfies never;
    }
  };
}
