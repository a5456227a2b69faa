import { watched } from "./watched";

/** Stops what the call that returned it began. */
export type Stop = () => void;

/** Runs `pass` again and again; one that fails doesn't stop the next, one still under way isn't joined by another. */
export function every(periodMs: number, name: string, pass: () => unknown): Stop {
  const run = watched(name, pass);
  let busy = false;
  const timer = setInterval(async () => {
    if (busy) return;
    busy = true;
    try {
      await run();
    } catch (error) {
      console.error(`${name}:`, error);
    } finally {
      busy = false;
    }
  }, periodMs);
  return () => clearInterval(timer);
}
