import { useEffect, useMemo, useRef, useState } from "react";
import type { SlashCommand } from "../../../shared/providers";
import { lookUp } from "../../ui/lookUp";
import { qm } from "../../ui/qm";
import { together } from "../../ui/together";
import { foldersOf, type Suggestion, suggest } from "./suggest";

const NONE: readonly Suggestion[] = [];

export interface Offers {
  commands: readonly SlashCommand[];
  found: readonly Suggestion[];
  /** Which one the keys would take. */
  at: number;
  choose(at: number): void;
  dismiss(): void;
}

/** What fits the "/" or "@" at the caret, of what the agent's program and folder offer. */
export function useOffers(agentId: string, text: string, caret: number, asked: boolean): Offers {
  const [commands, setCommands] = useState<readonly SlashCommand[]>([]);
  const [paths, setPaths] = useState<readonly string[]>([]);
  const [dismissed, setDismissed] = useState<string>();
  const [chosen, setChosen] = useState<{ before: string; label?: string }>({ before: "" });

  const before = text.slice(0, caret);
  const sign = /(?:^|\s)([/@])\S*$/.exec(before)?.[1];
  const loaded = useRef(false);
  useEffect(() => {
    // Each "/" or "@" looks again: the agent makes files and skills as it works.
    if (!asked || (loaded.current && !sign)) return;
    loaded.current = true;
    return together(
      lookUp(() => qm.listCommands(agentId), setCommands),
      lookUp(
        () => qm.code.mentionFiles(agentId),
        (files) => setPaths([...foldersOf(files), ...files]),
      ),
    );
  }, [agentId, asked, sign]);

  const found = useMemo(
    () => (dismissed === before ? NONE : suggest(text, caret, { commands, paths })),
    [text, caret, commands, paths, dismissed, before],
  );
  // What is looked up may come late: the same one stays chosen then, wherever it stands. Other words begin at the first.
  const isSame = chosen.before === before;
  const place = isSame ? found.findIndex(({ label }) => label === chosen.label) : -1;
  const at = Math.max(place, 0);
  if (!isSame || (place < 0 && found.length > 0)) setChosen({ before, label: found[0]?.label });
  return {
    commands,
    found,
    at,
    choose: (at) => setChosen({ before, label: found[at]?.label }),
    dismiss: () => setDismissed(before),
  };
}
