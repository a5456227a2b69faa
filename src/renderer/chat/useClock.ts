import { useEffect, useState } from "react";
import { startClock } from "../ui/clock";

/** The time, brought up to date every second while `on` and the window is in front. */
export function useClock(on: boolean): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!on) return;
    const tick = () => setNow(Date.now());
    tick();
    return startClock(tick);
  }, [on]);
  return now;
}
