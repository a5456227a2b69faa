// What may hold up the main process runs under a name, so that a performance log can tell what did.

/** Hears how long something kept the process busy, in ms. */
type Watch = (name: string, ms: number) => void;

let watch: Watch | undefined;

export function watchWith(watcher: Watch | undefined): void {
  watch = watcher;
}

/** Runs it and tells how long that took, also when it fails. Of what goes on later only the beginning counts. */
function timeSync<T>(run: () => T, done: (ms: number) => void, clock = () => performance.now()): T {
  const began = clock();
  try {
    return run();
  } finally {
    done(clock() - began);
  }
}

/** The same function, timed under that name while somebody watches. */
export function watched<Args extends unknown[], T>(name: string, run: (...args: Args) => T): (...args: Args) => T {
  return (...args) =>
    watch
      ? timeSync(
          () => run(...args),
          (ms) => watch?.(name, ms),
        )
      : run(...args);
}
