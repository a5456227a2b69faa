// Jumps between the person's messages in a conversation.
import { jumpStart, type Settling, settleStep } from "./follow";

/** Marks the person's messages. */
const USER_MSG = "data-user-msg";
export const JUMPED = "qm-jumped";
export const SETTLED = "qm-jump-settled";

let last: HTMLElement | undefined;
let endSettling: (() => void) | undefined;

const messages = (log: Element) => [...log.querySelectorAll<HTMLElement>(`[${USER_MSG}]`)];
const middle = (element: Element) => {
  const { top, height } = element.getBoundingClientRect();
  return top + height / 2;
};

/** The message last jumped to, while it is in that conversation. */
export function lastJump(log: Element): HTMLElement | undefined {
  return last?.isConnected && log.contains(last) ? last : undefined;
}

export function place(log: Element, message: Element): { at: number; of: number } {
  const all = messages(log);
  return { at: all.indexOf(message as HTMLElement) + 1, of: all.length };
}

export function neighbour(log: Element, from: Element, dir: 1 | -1): HTMLElement | undefined {
  const all = messages(log);
  return all[all.indexOf(from as HTMLElement) + dir];
}

export function fromView(log: Element, dir: 1 | -1, atEnd: boolean): HTMLElement | undefined {
  const all = messages(log);
  const tops = all.map((message) => message.getBoundingClientRect().top);
  const at = jumpStart(tops, middle(log), dir, atEnd);
  return at === undefined ? undefined : all[at];
}

function highlight(message: HTMLElement): void {
  message.classList.remove("jumped");
  // Taking it off and putting it back in one go would not start the animation again.
  void message.offsetWidth;
  message.classList.add("jumped");
  message.addEventListener("animationend", () => message.classList.remove("jumped"), { once: true });
}

/** Brings a message into the middle and holds it there until the rows around it have their real heights. */
export function show(message: HTMLElement): void {
  last = message;
  endSettling?.();
  highlight(message);
  const log = message.closest<HTMLElement>(".chat-log");
  if (!log) return;
  log.dispatchEvent(new Event(JUMPED));

  const began = performance.now();
  let state: Settling | undefined;
  let frame = 0;
  const end = () => {
    cancelAnimationFrame(frame);
    log.removeEventListener("wheel", end);
    log.removeEventListener("pointerdown", end);
    endSettling = undefined;
    log.dispatchEvent(new Event(SETTLED));
  };
  const look = () => {
    const off = middle(message) - middle(log);
    const before = log.scrollTop;
    log.scrollTop += off;
    // At either end of the conversation the message can't come to the middle.
    const moved = log.scrollTop - before;
    const step = settleStep(state, { ms: performance.now() - began, height: log.scrollHeight, off: moved });
    state = step.state;
    if (step.done) end();
    else frame = requestAnimationFrame(look);
  };
  endSettling = end;
  log.addEventListener("wheel", end, { passive: true });
  log.addEventListener("pointerdown", end);
  look();
}
