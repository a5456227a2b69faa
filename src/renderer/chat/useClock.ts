import { createContext, useContext, useEffect, useState } from "react";
import { startClock } from "../ui/clock";

/** Chats stay mounted when another one shows, and their clocks rest. */
export const ShownContext = createContext(true);

/** The time, brought up to date every second while `on`, the chat shows and the window is in front. */
export function useClock(on: boolean): number {
  const [now, setNow] = useState(Date.now);
  const runs = useContext(ShownContext) && on;
  useEffect(() => {
    if (!runs) return;
    const tick = () => setNow(Date.now());
    tick();
    return startClock(tick);
  }, [runs]);
  return now;
}

/** What `look` sees at this time, looked at again every second for as long as that `goesOn`. */
export function useSeen<Seen>(look: (now: number) => Seen, goesOn: (seen: Seen) => boolean): Seen {
  const [on, setOn] = useState(true);
  const seen = look(useClock(on));
  if (goesOn(seen) !== on) setOn(!on);
  return seen;
}
