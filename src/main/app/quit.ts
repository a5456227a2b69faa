import type { Stop } from "./timers";

export interface QuitDeps {
  /** Work to finish before the first quit, or null when there is none; then the app quits again by itself. */
  wrapUp(): Promise<unknown> | null;
  /** The last act: closes the windows and ends the process. */
  end(): Promise<void> | void;
}

export interface Quit {
  /** Quits the app. A second request during the wrap-up doesn't wait for it. */
  request(): void;
  /** True once nothing may be started any more. */
  quitting(): boolean;
  /** Runs at every request to quit, before the wrap-up. */
  onRequest(stop: Stop): void;
  /** Runs when the app ends: what was started last stops first. */
  onEnd(stop: Stop): void;
}

export function createQuit({ wrapUp, end }: QuitDeps): Quit {
  const atRequest: Stop[] = [];
  const atEnd: Stop[] = [];
  let wrapped = false;
  let quitting = false;

  const runAll = (stops: Stop[]) => {
    for (const stop of stops) {
      try {
        stop();
      } catch (error) {
        console.error("quit:", error);
      }
    }
  };

  function request() {
    if (quitting) return;
    runAll(atRequest);
    const work = wrapped ? null : wrapUp();
    if (work) {
      wrapped = true;
      work.catch((error) => console.error("wrap-up:", error)).finally(request);
      return;
    }
    quitting = true;
    runAll(atEnd.reverse());
    void end();
  }

  return {
    request,
    quitting: () => quitting,
    onRequest: (stop) => void atRequest.push(stop),
    onEnd: (stop) => void atEnd.push(stop),
  };
}

/** The system's ways to ask for the end; a closed terminal can't be written to any more, which is no fault. */
export function quitOnSignals(quit: Quit): void {
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, quit.request);
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
}
