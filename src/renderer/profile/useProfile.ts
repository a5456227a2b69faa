import { useEffect, useState } from "react";
import type { AgentProfile } from "../../shared/agents";
import { startClock, whileShown } from "../ui/clock";
import { qm } from "../ui/qm";

const EVERY_MS = 5_000;

/** What an agent has done since it was hired, kept up while it is looked at. */
export function useProfile(id: string): AgentProfile | undefined {
  const [known, setKnown] = useState<{ id: string; profile: AgentProfile }>();
  useEffect(() => {
    let gone = false;
    const load = () =>
      void qm.profile(id).then(
        (profile) => !gone && setKnown({ id, profile }),
        () => {},
      );
    load();
    const stop = startClock(load, whileShown, EVERY_MS);
    return () => {
      gone = true;
      stop();
    };
  }, [id]);
  return known?.id === id ? known.profile : undefined;
}
