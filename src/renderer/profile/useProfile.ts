import { useEffect, useState } from "react";
import type { AgentProfile } from "../../shared/agents";
import { lookUp } from "../ui/lookUp";
import { qm } from "../ui/qm";

const EVERY_MS = 5_000;

/** What an agent has done since it was hired, kept up while it is looked at. */
export function useProfile(id: string): AgentProfile | undefined {
  const [known, setKnown] = useState<{ id: string; profile: AgentProfile }>();
  useEffect(
    () =>
      lookUp(
        () => qm.profile(id),
        (profile) => setKnown({ id, profile }),
        { everyMs: EVERY_MS },
      ),
    [id],
  );
  return known?.id === id ? known.profile : undefined;
}
