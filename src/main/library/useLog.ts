// The log of what the library did for each agent, and each with it. It only grows, and all chats ask for their part.

import { isRecord } from "../../shared/clean";
import { inTurn } from "../../shared/inTurn";
import { HOWS, type LibraryUse } from "../../shared/library/uses";
import { isFile, jsonLog } from "../base/files";
import { GrowingFile } from "../base/growingFile";
import { createTally, type Tally } from "./tally";

/** Few enough bytes that reading their lines keeps nobody waiting. */
const PIECE = 128 * 1024;

/** What was read of the log; it grows with each reading. */
export interface Uses {
  tally: Tally;
  /** Oldest first. */
  of(agentId: string): readonly LibraryUse[];
  /** When each agent's last launch in that project was prepared. */
  startsIn(workspace: string): ReadonlyMap<string, number>;
}

export type UseLog = ReturnType<typeof createUseLog>;

export function createUseLog(path: string, now: () => number = Date.now) {
  const log = jsonLog(path);
  const reading = inTurn();
  let file = new GrowingFile(path, PIECE);
  let uses = collect();

  async function readOn(): Promise<Uses> {
    if (!isFile(path)) {
      if (file.size > 0) uses = collect();
      file = new GrowingFile(path, PIECE);
      return uses;
    }
    const restart = () => {
      uses = collect();
    };
    await file.readOn(restart, (lines) => {
      for (const { text } of lines) uses.add(text);
    });
    return uses;
  }

  return {
    add: (...uses: Omit<LibraryUse, "t">[]) => log.append(...uses.map((use) => ({ t: now(), ...use }))),
    // A log that can't be read holds nothing new.
    /** All that was written until now. */
    read: () => reading(() => readOn().catch(() => uses)),
  };
}

const REPEATED = ["agent", "name", "account", "workspace", "id", "words"] as const;

function collect() {
  const tally = createTally();
  const agents = new Map<string, LibraryUse[]>();
  const starts = new Map<string, Map<string, number>>();
  /** Most lines repeat the texts of others, long ones too: each is kept once. */
  const texts = new Map<string, string>();
  const once = (text: string) => texts.get(text) ?? texts.set(text, text).get(text)!;

  return {
    tally,
    of: (agentId: string): readonly LibraryUse[] => agents.get(agentId) ?? [],
    startsIn: (workspace: string): ReadonlyMap<string, number> => starts.get(workspace) ?? new Map(),
    add(line: string): void {
      const use = parseUse(line);
      if (!use) return;
      const { agent, workspace, t, launch = t } = use;
      for (const key of REPEATED) {
        const text = use[key];
        if (text !== undefined) use[key] = once(text);
      }
      const known = agents.get(agent);
      if (known) known.push(use);
      else agents.set(agent, [use]);
      if (use.how === "started") starts.set(workspace, (starts.get(workspace) ?? new Map()).set(agent, launch));
      tally.add(use);
    },
  };
}

function parseUse(line: string): LibraryUse | undefined {
  try {
    const use: unknown = JSON.parse(line);
    const isWhole =
      isRecord(use) &&
      typeof use.t === "number" &&
      [use.agent, use.name, use.provider, use.workspace, use.id].every((text) => typeof text === "string") &&
      (HOWS as readonly unknown[]).includes(use.how);
    return isWhole ? (use as unknown as LibraryUse) : undefined;
  } catch {
    return undefined;
  }
}
