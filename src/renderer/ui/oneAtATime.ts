/** Runs an action one at a time. Asked for while it runs, it runs once more afterwards, however often it was asked for. */
export function oneAtATime(action: () => Promise<unknown>): () => Promise<void> {
  let running: Promise<void> | undefined;
  let next: Promise<void> | undefined;
  const start = async () => {
    try {
      await action();
    } finally {
      running = undefined;
    }
  };
  return function ask(): Promise<void> {
    if (!running) {
      running = start();
      return running;
    }
    next ??= running
      .catch(() => {})
      .then(() => {
        next = undefined;
        return ask();
      });
    return next;
  };
}
