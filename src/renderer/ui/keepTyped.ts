// What the person types is kept letter by letter elsewhere than in this page: the browser may go at any moment.

/** So much of its time a page spends on that at most: a long text is kept less often. */
const SHARE = 0.05;

interface Rest {
  timer: ReturnType<typeof setTimeout>;
  /** What came meanwhile. */
  next?: () => void;
}
const resting = new Map<string, Rest>();

let isLeaving = false;
globalThis.addEventListener?.("pagehide", () => {
  isLeaving = true;
  for (const { next } of resting.values()) next?.();
});

/** Calls `keep`, or the latest one for that name as soon as the page has time for it again. */
export function keepTyped(name: string, keep: () => void, atOnce = false): void {
  const rest = resting.get(name);
  if (rest && !atOnce && !isLeaving) {
    rest.next = keep;
    return;
  }
  clearTimeout(rest?.timer);
  const began = performance.now();
  keep();
  const goOn = () => {
    const { next } = resting.get(name)!;
    resting.delete(name);
    if (next) keepTyped(name, next);
  };
  resting.set(name, { timer: setTimeout(goOn, (performance.now() - began) / SHARE) });
}
