/*
 * Checks agent records read from saved JSON field by field, so that one bad value costs as little
 * as possible. agentIn refuses a value that lacks a needed field, and otherwise drops the fields
 * that fail their test and fills in defaults. withSaid then turns two older lists into entries of
 * said.
 */
import { randomUUID } from "node:crypto";
import type { AgentRecord, HireOptions } from "../../../shared/agents";
import { isRecord } from "../../../shared/clean";
import type { Fate, KeptSaid } from "../../../shared/said";
import { fitting, flag, listOf, number, recordOf, type Test, type Tests, text } from "../../base/fields";

const textOrNone: Test = (value) => value === null || text(value);

const OPTIONS: Tests<HireOptions> = {
  ...{ provider: text, model: text, effort: text, permissionMode: text, instructions: text, account: text, role: text },
  ...{ budgetUsd: number, chrome: flag, remote: flag, inPlace: flag },
};

/**
 * Without any one of these five an agent can't be restored, so agentIn tests them before
 * everything else.
 */
const NEEDED = { id: text, name: text, sessionId: text, repoPath: text, cwd: text };

const FIELDS: Tests<AgentRecord> = {
  ...NEEDED,
  ...{ branch: textOrNone, base: textOrNone, provider: text, account: text, configDir: text, options: isRecord },
  ...{
    started: flag,
    trusted: flag,
    builder: flag,
    atWork: flag,
    goesOnLater: flag,
    hooksOff: flag,
    chosenMode: text,
    ownMode: text,
    parent: text,
    task: text,
    forkOf: text,
    cloneOf: text,
    earlier: text,
    group: text,
    letThrough: text,
  },
  ...{
    hiredAt: number,
    activeAt: number,
    usageCursor: number,
    costSeen: number,
    workedMs: number,
    queueSince: number,
    waitsOutLimit: number,
    wakesUntil: number,
  },
  taskEnd: recordOf({ how: text, text, at: number }),
  tokensSeen: recordOf({ input: number, output: number }),
  planLines: recordOf({ added: number, removed: number }),
  queueFrom: recordOf({ sessionId: text, bytes: number }),
  queueWasIn: listOf(text),
  shellTyped: listOf(recordOf({ begins: text, at: number })),
  said: listOf(recordOf({ id: text, text, fate: text })),
  askedCodes: listOf(text),
  held: recordOf({ agentId: text, head: text, held: listOf(text), declined: flag, since: number }),
  letLand: recordOf({ heads: listOf(text), at: number }),
  owed: listOf(recordOf({ from: text, text })),
  removing: recordOf({ merged: (value) => flag(value) || text(value) }),
};

/** The record without what it can't hold; undefined when it is no agent's. */
export function agentIn(value: unknown): AgentRecord | undefined {
  if (!isRecord(value) || !recordOf(NEEDED)(value)) return undefined;
  // Defaults come first so that a sound saved value replaces them. A branch saved as 7 fails its
  // test, and the null stays.
  const record = { branch: null, base: null, started: false, ...fitting(value, FIELDS) } as AgentRecord;
  // FIELDS only asks that options be a record; its members are tested here, so { model: 5, role:
  // "Tester" } loses just the model.
  return record.options ? { ...record, options: fitting(record.options, OPTIONS) } : record;
}

/** What an older version kept in lists of their own. */
export function withSaid({ unheard, shellLines, ...record }: AgentRecord & Record<string, unknown>): AgentRecord {
  // The old lists held bare texts, so each entry gets a fresh id. A value that fails the list test
  // adds nothing.
  const old = (texts: unknown, fate: Fate, mark = ""): KeptSaid[] =>
    listOf(text)(texts) ? (texts as string[]).map((one) => ({ id: randomUUID(), text: mark + one, fate })) : [];
  // The shell line "ls" becomes "!ls". Both old keys are taken out of record above, so a saved
  // result can't be converted a second time.
  const said = [...old(unheard, "waits"), ...old(shellLines, "kept", "!")];
  // This version may have run before that one.
  return said.length ? { ...record, said: [...(record.said ?? []), ...said] } : record;
}
