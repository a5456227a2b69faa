/** Ends something, at once or soon. */
type End = () => unknown;

export type Quit = ReturnType<typeof createQuit>;

/** How long the process waits for what takes its time to end. */
const LAST_MS = 5_000;

export function createQuit(exit: () => void = process.exit) {
  const atRequest: End[] = [];
  const ends: End[] = [];
  let wrapUp: () => Promise<unknown> | null = () => null;
  let wrapped = false;
  let quitting = false;

  const runAll = (all: End[]) =>
    Promise.all(
      all.map(async (each) => {
        try {
          await each();
        } catch (error) {
          console.error("quit:", error);
        }
      }),
    );

  /** Quits the app. A second request during the wrap-up doesn't wait for it. */
  function request() {
    if (quitting) return;
    void runAll(atRequest);
    const work = wrapped ? null : wrapUp();
    if (work) {
      wrapped = true;
      work.catch((error) => console.error("wrap-up:", error)).finally(request);
      return;
    }
    quitting = true;
    setTimeout(exit, LAST_MS).unref();
    void runAll(ends.reverse()).then(() => exit());
  }

  return {
    request,
    /** True once nothing may be started any more. */
    quitting: () => quitting,
    /** Work to finish before the app ends: asked for at the first request only, null when there is none. */
    wrapUpWith(work: () => Promise<unknown> | null) {
      wrapUp = work;
    },
    /** Runs at every request to quit, before the wrap-up. */
    onRequest: (stop: End) => void atRequest.push(stop),
    /** Runs when the app ends: what was started last ends first. */
    onEnd: (end: End) => void ends.push(end),
  };
}

/** Ctrl+C comes from the terminal and again from npm: that is one request, not an impatient second one. */
const ONE_REQUEST_MS = 1_000;

/** The system's ways to ask for the end; a closed terminal can't be written to any more, which is no fault. */
export function quitOnSignals(quit: Quit): void {
  let last = Number.NEGATIVE_INFINITY;
  const request = () => {
    const now = performance.now();
    if (now - last > ONE_REQUEST_MS) quit.request();
    last = now;
  };
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, request);
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
}
