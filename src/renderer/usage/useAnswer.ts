import { useEffect, useState } from "react";
import { errText } from "../../bridge/errors";
import { startClock, whileShown } from "../ui/clock";

const EVERY_MS = 20_000;

interface Known<T> {
  answer?: T;
  /** Why there is none. */
  problem?: string;
}

/**
 * What a question answers, asked again now and then; with another `about` it is another question. The last answer stays
 * until the next one is there.
 */
export function useAnswer<T>(ask: () => Promise<T>, about: string): Known<T> {
  const [known, setKnown] = useState<Known<T>>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: another question is about something else
  useEffect(() => {
    let gone = false;
    let asking = false;
    const load = async () => {
      // A slow answer isn't asked for twice.
      if (asking) return;
      asking = true;
      try {
        const answer = await ask();
        if (!gone) setKnown({ answer });
      } catch (error) {
        if (!gone) setKnown(({ answer }) => ({ answer, problem: errText(error) }));
      }
      asking = false;
    };
    void load();
    const stop = startClock(() => void load(), whileShown, EVERY_MS);
    return () => {
      gone = true;
      stop();
    };
  }, [about]);
  return known;
}
