/** Gathers updates and runs them in one go, `wait` ms after the first: many pushes, one redraw. */
export function createBatcher(wait: number) {
  let queue: (() => void)[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const stopTimer = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  const flush = () => {
    stopTimer();
    const updates = queue;
    queue = [];
    for (const update of updates) update();
  };

  return {
    later(update: () => void) {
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
