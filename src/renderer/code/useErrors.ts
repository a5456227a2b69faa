import { useState } from "react";
import { errText } from "../../bridge/errors";

/** Performs what the person asked for. A failure becomes the view's failure line, and nothing is given back. */
export type Run = <T>(operation: () => Promise<T>) => Promise<T | undefined>;
/** Reads something again by itself: that takes back only its own earlier failure, never one the person must still read. */
export type Follow = <T>(what: string, operation: () => Promise<T>) => Promise<T | undefined>;

const ACTION = "";

/** The failure line of a view. */
export function useErrors(): { error?: string; run: Run; follow: Follow } {
  const [errors, setErrors] = useState<Readonly<Record<string, string>>>({});
  const [ways] = useState(() => {
    const under = async <T>(what: string, operation: () => Promise<T>): Promise<T | undefined> => {
      try {
        return await operation();
      } catch (error) {
        setErrors((before) => ({ ...before, [what]: errText(error) }));
        return undefined;
      }
    };
    const run: Run = (operation) => {
      setErrors({});
      return under(ACTION, operation);
    };
    const follow: Follow = (what, operation) =>
      under(what, async () => {
        const answer = await operation();
        setErrors((before) => (what in before ? { ...before, [what]: "" } : before));
        return answer;
      });
    return { run, follow };
  });
  return { error: errors[ACTION] || Object.values(errors).find(Boolean), ...ways };
}
