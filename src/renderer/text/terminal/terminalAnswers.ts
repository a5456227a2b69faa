// A terminal answers what its program asks: what it is, where its cursor stands, which colours it has.
import type { IFunctionIdentifier, IParser } from "@xterm/xterm";

const CSI: IFunctionIdentifier[] = [
  { final: "c" },
  { prefix: ">", final: "c" },
  { prefix: "=", final: "c" },
  { final: "n" },
  { prefix: "?", final: "n" },
  { prefix: ">", final: "q" },
  { intermediates: "$", final: "p" },
  { prefix: "?", intermediates: "$", final: "p" },
];
const COLOURS = [4, 10, 11, 12];

/** Whether the widget tells of its focus, which it does unasked when a program wants to know. */
export const isFocusReport = (data: string) => data === "\x1b[I" || data === "\x1b[O";

/** While `silent` holds, the widget answers nothing: the answers would be typed into a program that doesn't wait for them. */
export function silenceAnswers(parser: IParser, silent: () => boolean): void {
  for (const id of CSI) parser.registerCsiHandler(id, silent);
  parser.registerDcsHandler({ intermediates: "$", final: "q" }, silent);
  for (const id of COLOURS) parser.registerOscHandler(id, (data) => data.includes("?") && silent());
}

/** Several windows may show the same shell, whose program wants one answer: the first of them gives it until it is gone. */
export function takeTurns(ptyId: string): { elsewhere(): boolean; stop(): void } {
  const name = `qm.answers ${ptyId}`;
  let stop = () => {};
  const held = new Promise<void>((resolve) => {
    stop = resolve;
  });
  let elsewhere = false;
  const wait = () =>
    navigator.locks.request(name, () => {
      elsewhere = false;
      return held;
    });
  void navigator.locks.request(name, { ifAvailable: true }, (lock) => {
    if (lock) return held;
    elsewhere = true;
    void wait();
    return;
  });
  return { elsewhere: () => elsewhere, stop };
}
