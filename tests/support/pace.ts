// QM_PACE has the tests' pages run as on another computer, for what shows only there. "quick=5" slows their clocks down, so that
// all they do takes a fifth of the time; "late=300" draws each picture so many milliseconds late; "slow=4" gives them a quarter
// of a processor. What a test waits for by its own clock doesn't know of it.
import type { Page } from "playwright-core";

const [kind, value] = (process.env.QM_PACE ?? "").split("=");
const by = Number(value);

function slowClocks(by: number): void {
  const [now, date, begun] = [performance.now.bind(performance), Date.now, Date.now()];
  performance.now = () => now() / by;
  Date.now = () => Math.round(begun + (date() - begun) / by);
  const stamp = Object.getOwnPropertyDescriptor(Event.prototype, "timeStamp")!.get!;
  Object.defineProperty(Event.prototype, "timeStamp", {
    get(this: Event) {
      return stamp.call(this) / by;
    },
  });
  const frame = window.requestAnimationFrame.bind(window);
  window.requestAnimationFrame = (then) => frame((time) => then(time / by));
  for (const name of ["setTimeout", "setInterval"] as const) {
    const start = window[name].bind(window) as (...args: unknown[]) => number;
    window[name] = ((then: () => void, ms = 0, ...args: unknown[]) => start(then, ms * by, ...args)) as never;
  }
}

function lateFrames(ms: number): void {
  const frame = window.requestAnimationFrame.bind(window);
  const off = new Set<number>();
  window.requestAnimationFrame = (then) => {
    const id = window.setTimeout(() => frame((time) => off.has(id) || then(time)), ms);
    return id;
  };
  window.cancelAnimationFrame = (id) => {
    clearTimeout(id);
    off.add(id);
  };
}

/** For a page with nothing in it yet, or one that shows already. */
export async function pace(page: Page): Promise<void> {
  if (kind === "slow") {
    const tools = await page.context().newCDPSession(page);
    await tools.send("Emulation.setCPUThrottlingRate", { rate: by });
  }
  const change = { quick: slowClocks, late: lateFrames }[kind!];
  if (!change) return;
  await page.addInitScript(change, by);
  await page.evaluate(change, by);
}
