import { useEffect, useState } from "react";

const REST_MS = 800;

/** Does something again and again, and rests in between for at least as long as it took. */
export function usePulse(on: boolean, beat: () => Promise<void>): void {
  const [latest] = useState({ beat });
  latest.beat = beat;
  useEffect(() => {
    if (!on) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let over = false;
    const next = (rest: number) => {
      timer = setTimeout(async () => {
        const start = performance.now();
        await latest.beat();
        if (!over) next(Math.max(REST_MS, performance.now() - start));
      }, rest);
    };
    next(REST_MS);
    return () => {
      over = true;
      clearTimeout(timer);
    };
  }, [on, latest]);
}
