import { useCallback, useEffect, useRef, useState } from "react";
import type { LeftoverInUse } from "../../../shared/agents";
import { qm } from "../../ui/qm";

const WAIT_MS = 250;

/** What an earlier agent of that name left in the project. `lookAgain` asks at once. */
export function useLeftover(folder: string, name: string, inPlace: boolean) {
  const [left, setLeft] = useState<LeftoverInUse | null>(null);
  const asked = useRef("");
  const key = JSON.stringify([folder, name, inPlace]);
  asked.current = key;

  const look = useCallback(async () => {
    const found = name.trim() ? await qm.hireLeftover(folder, name, inPlace).catch(() => null) : null;
    // The form may have moved on meanwhile.
    if (asked.current === key) setLeft(found);
  }, [folder, name, inPlace, key]);

  useEffect(() => {
    if (!name.trim()) return setLeft(null);
    const timer = setTimeout(look, WAIT_MS);
    return () => clearTimeout(timer);
  }, [name, look]);

  return { left, lookAgain: look };
}
