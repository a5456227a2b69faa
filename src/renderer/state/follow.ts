// Keeps something true that the main process tells of.
import { oneAtATime } from "../ui/oneAtATime";
import { qm } from "../ui/qm";

const AGAIN_MS = 1000;

/** Asks at once, whenever `hear` calls and when a lost connection is back; after a failure, until it works. */
export function follow(ask: () => Promise<void>, hear: (listener: () => void) => () => void): () => void {
  let stopped = false;
  let again: ReturnType<typeof setTimeout> | undefined;
  const look = oneAtATime(async () => {
    clearTimeout(again);
    if (stopped) return;
    await ask().catch(() => {
      if (!stopped) again = setTimeout(look, AGAIN_MS);
    });
  });
  const stops = [hear(look), qm.onReconnected(look)];
  void look();
  return () => {
    stopped = true;
    clearTimeout(again);
    for (const stop of stops) stop();
  };
}
