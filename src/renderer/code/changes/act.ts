import { type RefObject, useEffect, useRef, useState } from "react";
import { errText } from "../../../bridge/errors";
import { toast } from "../../ui/toasts";
import type { Run } from "../useErrors";
import { useLeft } from "../useLeft";

/** Performs a request and says so, with its answer, then looks at the work again; whether it worked. */
export type Act = (word: string, request: () => Promise<unknown>, withHooks?: boolean) => Promise<boolean>;

/** A hook may take minutes, and the person turns to something else and comes back. */
interface Asked {
  place: string;
  word: string;
  since: number;
  answer: Promise<unknown>;
  withHooks?: boolean;
  /** The view that tells how it ends. */
  teller: RefObject<HTMLElement | null>;
}

/** What was asked for and whose end no view has told yet. */
const untold = new Set<Asked>();

/** After that the person wants to know whether anything happens. */
const SLOW_MS = 1_500;

interface View {
  /** Whose work it shows: a view of the same place goes on with what another one left. */
  place: string;
  agentName: string;
  root: RefObject<HTMLElement | null>;
  run: Run;
  lookAgain(): Promise<void>;
}

export function useAct({ place, agentName, root, run, lookAgain }: View) {
  const [notice, setNotice] = useState("");
  /** What git or its hooks said is read while one mends it, here and elsewhere: it stays until the next try. */
  const [refusal, setRefusal] = useLeft(`${place} refusal`, "");
  const [slow, setSlow] = useState(0);

  const tell = async (asked: Asked): Promise<boolean> => {
    const { word, since, answer, withHooks } = asked;
    asked.teller = root;
    setNotice("");
    if (withHooks) setRefusal("");
    let isLate = false;
    const late = setTimeout(
      () => {
        isLate = true;
        setSlow((count) => count + 1);
      },
      since + SLOW_MS - Date.now(),
    );
    const done = await run(async () => {
      try {
        return [await answer];
      } catch (error) {
        if (asked.teller === root && !root.current?.checkVisibility()) {
          toast(`${agentName}'s Code tab:\n${errText(error)}`);
        }
        if (!withHooks) throw error;
        setRefusal(errText(error));
        return undefined;
      }
    });
    clearTimeout(late);
    if (isLate) setSlow((count) => count - 1);
    if (root.current) untold.delete(asked);
    if (done) setNotice(done[0] ? `${word}: ${done[0]}` : word);
    // Also what was refused may have staged files before.
    await lookAgain();
    return done !== undefined;
  };
  const act: Act = (word, request, withHooks) => {
    const asked = { place, word, since: Date.now(), answer: request(), withHooks, teller: root };
    untold.add(asked);
    return tell(asked);
  };

  const latest = useRef(tell);
  latest.current = tell;
  useEffect(() => {
    for (const asked of untold) if (asked.place === place) void latest.current(asked);
  }, [place]);
  return { act, notice, setNotice, refusal, setRefusal, slow: slow > 0 };
}
