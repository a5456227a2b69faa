/** Gathers updates and hands them over in one go, `wait` ms after the first: many pushes, one redraw. */
export function createBatcher<Update>(wait: number, apply: (updates: Update[]) => void) {
  let queue: Update[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const stopTimer = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  const flush = () => {
    stopTimer();
    const updates = queue;
    queue = [];
    if (updates.length) apply(updates);
  };

  return {
    later(update: Update) {
      queue.push(update);
      timer ??= setTimeout(flush, wait);
    },
    flush,
    stop() {
      stopTimer();
      queue = [];
    },
  };
}
