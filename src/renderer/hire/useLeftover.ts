import { useCallback, useEffect, useRef, useState } from "react";
import type { LeftoverInUse } from "../../shared/agents";
import { qm } from "../ui/qm";

const WAIT_MS = 250;

/**
 * What an earlier agent of that name left in the project; `current` once it is told for this very name. `lookAgain` asks at
 * once.
 */
export function useLeftover(folder: string, name: string, inPlace: boolean) {
  const [told, setTold] = useState<{ left: LeftoverInUse | null; key?: string }>({ left: null });
  const asked = useRef("");
  const key = JSON.stringify([folder, name, inPlace]);
  asked.current = key;

  const look = useCallback(async () => {
    const found = name.trim() ? await qm.hireLeftover(folder, name, inPlace).catch(() => null) : null;
    // The form may have moved on meanwhile.
    if (asked.current === key) setTold({ left: found, key });
  }, [folder, name, inPlace, key]);

  useEffect(() => {
    if (!name.trim()) return setTold({ left: null });
    const timer = setTimeout(look, WAIT_MS);
    return () => clearTimeout(timer);
  }, [name, look]);

  return { left: told.left, current: told.key === key, lookAgain: look };
}
