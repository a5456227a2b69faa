import { setTimeout as pause } from "node:timers/promises";
import type { Session } from "../protocol";

const LOOK_MS = 50;
/** A page that doesn't even tell how much it has worked waits for something outside it. */
const SILENT_MS = 10_000;

/** Its script's work until now. Chromium asks for that in the middle of it, too. */
async function workOf(session: Session): Promise<number> {
  const { metrics } = await session.send("Performance.getMetrics");
  return 1_000 * (metrics.find(({ name }) => name === "ThreadTime")?.value ?? 0);
}

/**
 * Whether a page's script lets anything else happen before it has worked for that long: in its own time, since on a busy
 * computer a healthy page may answer late.
 */
export async function answersWithin(session: Session, ms: number): Promise<boolean> {
  const yes = () => true;
  const answer = session.send("Runtime.evaluate", { expression: "0" }).then(yes, yes);
  const look = () => Promise.race([answer, workOf(session).catch(yes), pause(SILENT_MS, false, { ref: false })]);
  const before = await look();
  if (typeof before === "boolean") return before;
  for (;;) {
    if (await Promise.race([answer, pause(LOOK_MS, false, { ref: false })])) return true;
    const now = await look();
    if (typeof now === "boolean") return now;
    if (now - before >= ms) return false;
  }
}
