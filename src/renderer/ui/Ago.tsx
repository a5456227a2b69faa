import { useSyncExternalStore } from "react";
import { agoRounded, MINUTE } from "../../shared/times";
import { startClock, whileShown } from "./clock";

const heard = new Set<() => void>();
const tellAll = () => {
  for (const tell of heard) tell();
};
let stop: (() => void) | undefined;

/** One clock for all of them, so that two views of one moment never tell two ages. */
function subscribe(listener: () => void): () => void {
  heard.add(listener);
  stop ??= startClock(tellAll, whileShown, MINUTE / 4);
  return () => {
    heard.delete(listener);
    if (heard.size > 0) return;
    stop?.();
    stop = undefined;
  };
}

/** How long ago, kept true. */
export const Ago = ({ at }: { at: number }) => useSyncExternalStore(subscribe, () => agoRounded(at));
