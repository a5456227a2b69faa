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
  const [chosen, setChosen] = useState({ at: 0, key: "" });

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
  // Another token, or another number of offers, begins at the first again.
  const key = found[0] ? `${found.length} ${text.slice(found[0].from, found[0].to)}` : "";
  return {
    commands,
    found,
    at: chosen.key === key ? chosen.at : 0,
    choose: (at) => setChosen({ at, key }),
    dismiss: () => setDismissed(before),
  };
}
