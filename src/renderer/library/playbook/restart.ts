// Agents keep the opening text that they began with: those that are behind the playbook are launched again.
import { errText } from "../../../bridge/errors";

interface Refusal {
  name: string;
  why: string;
}

/** What an agent that works is refused with. One that has just finished counts as working for a few seconds. */
const BUSY = "Wait until it finishes";
const AGAIN_MS = 1000;

const pause = () => new Promise<void>((resolve) => setTimeout(resolve, AGAIN_MS));

/** Restarts them one after the other; a busy one is asked again `tries` times. Answers those that refused. */
export async function restartWhenIdle<Agent extends { id: string; name: string }>(
  agents: readonly Agent[],
  restart: (id: string) => Promise<unknown>,
  sleep = pause,
  tries = 5,
): Promise<Refusal[]> {
  const refused: Refusal[] = [];
  for (const { id, name } of agents) {
    for (let left = tries; ; left--) {
      const why = await restart(id).then(
        () => undefined,
        (error) => errText(error),
      );
      if (why === undefined) break;
      if (left === 0 || !why.includes(BUSY)) {
        refused.push({ name, why });
        break;
      }
      await sleep();
    }
  }
  return refused;
}

/** A line for each reason, and one for all that were busy. */
export function restartRefusal(refused: readonly Refusal[]): string {
  const busy = refused.filter(({ why }) => why.includes(BUSY)).map(({ name }) => name);
  const lines = refused.filter(({ why }) => !why.includes(BUSY)).map(({ name, why }) => `• ${name}: ${why}`);
  const one = busy.length === 1;
  if (busy.length > 0)
    lines.push(
      `${busy.join(", ")} ${one ? "is" : "are"} in the middle of a turn. Try again when ${one ? "it finishes" : "they finish"}.`,
    );
  return lines.join("\n");
}
