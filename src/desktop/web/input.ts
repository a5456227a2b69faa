import type { PreviewInput } from "../../shared/preview";
import type { Session } from "../protocol";

const BUTTONS = { none: 0, left: 1, right: 2, middle: 4 };
/** Keys that write nothing but have a text all the same. */
const TEXTS: Record<string, string> = { Enter: "\r" };
/** Held keys that make a key a command. */
const COMMANDING = 2 | 4;

/** Passes on what the person does with mouse and keyboard. Of moves that come too quickly only the last one counts. */
export function createInput(session: Session): (input: PreviewInput) => Promise<void> {
  let buttons = 0;
  let moving: Promise<unknown> | undefined;
  let next: (() => Promise<unknown>) | undefined;

  function hurry(move: () => Promise<unknown>): void {
    next = move;
    if (moving) return;
    const go = (): Promise<unknown> | undefined => {
      const now = next;
      next = undefined;
      moving = now?.()
        .catch(() => {})
        .then(go);
      return moving;
    };
    void go();
  }

  return async (input) => {
    switch (input.kind) {
      case "mouse": {
        const { does, x, y, button, clicks, held: modifiers } = input;
        const at = { x, y, modifiers };
        if (does === "move") {
          return hurry(() => session.send("Input.dispatchMouseEvent", { type: "mouseMoved", ...at, button, buttons }));
        }
        next = undefined;
        if (does === "down") buttons |= BUTTONS[button];
        else buttons &= ~BUTTONS[button];
        const type = does === "down" ? "mousePressed" : "mouseReleased";
        await session.send("Input.dispatchMouseEvent", { type, ...at, button, buttons, clickCount: clicks });
        return;
      }
      case "wheel": {
        const { x, y, dx, dy, held: modifiers } = input;
        const turn = { type: "mouseWheel", x, y, deltaX: dx, deltaY: dy, modifiers, buttons } as const;
        await session.send("Input.dispatchMouseEvent", turn);
        return;
      }
      case "key": {
        const { does, key, code, keyCode, repeat, held: modifiers } = input;
        const text = does === "down" && !(modifiers & COMMANDING) ? (key.length === 1 ? key : TEXTS[key]) : undefined;
        await session.send("Input.dispatchKeyEvent", {
          type: does === "up" ? "keyUp" : text ? "keyDown" : "rawKeyDown",
          ...{ key, code, modifiers, text, autoRepeat: repeat },
          windowsVirtualKeyCode: keyCode,
          nativeVirtualKeyCode: keyCode,
        });
        return;
      }
      case "text":
        await session.send("Input.insertText", { text: input.text });
        return;
      case "compose": {
        const end = input.text.length;
        await session.send("Input.imeSetComposition", { text: input.text, selectionStart: end, selectionEnd: end });
        return;
      }
      case "edit":
        await session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [input.command] });
        return;
      default:
        input satisfies never;
    }
  };
}
