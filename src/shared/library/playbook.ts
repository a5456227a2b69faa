// A playbook says which items of the library agents are given, and how firmly.
import { isRecord } from "../clean";
import { bothWords } from "./bothWords";
import type { LibraryText } from "./items";

/** Told every time; pointed at, with a line that says when it applies; put in by a workflow's step; not at all. */
export const MODES = ["always", "on-demand", "step", "off"] as const;
export type RuleMode = (typeof MODES)[number];

/** How firmly: in the opening text alone, in the reminders too, or with the request to decide. */
export const STRENGTHS = ["soft", "medium", "hard"] as const;
type RuleStrength = (typeof STRENGTHS)[number];

/** Every agent pays for the opening text with each message, so what the person adds to it is held to this many tokens. */
export const OPENING_BUDGET = 300;

export interface PlaybookRule {
  /** The item's. */
  id: string;
  mode: RuleMode;
  /** A sentence that the agent judges its work by; may be empty. */
  when: string;
  strength: RuleStrength;
}

/** The rules for all projects, and those of one. */
export interface Playbooks {
  global: PlaybookRule[];
  workspace: PlaybookRule[];
}

/** What an agent is told, and may use, by the rules of its project. */
export interface CompiledPlaybook {
  /** The opening text; empty when nothing applies. */
  core: string;
  coreTokens: number;
  /** What the app's own items take of it: only the rest counts against the budget. */
  appTokens: number;
  /** What it may ask for. */
  indexIds: string[];
  /** Those of them that are skills. */
  skills: LibraryText[];
  /** The line that goes along with a prompt now and then; empty when every rule is soft. */
  reminder: string;
  /** On-demand rules only. */
  hardIds: string[];
  mediumIds: string[];
  /** What the request to decide takes of the reminder. */
  forcedCheckTokens: number;
}

/** The same for the window. */
export interface OpeningPreview extends Omit<CompiledPlaybook, "skills"> {
  /** The project's rules over those for all. */
  rules: PlaybookRule[];
}

export function isRule(value: unknown): value is PlaybookRule {
  if (!isRecord(value)) return false;
  const { id, mode, when, strength } = value;
  const isOneOf = (known: readonly unknown[], one: unknown) => known.includes(one);
  return typeof id === "string" && isOneOf(MODES, mode) && typeof when === "string" && isOneOf(STRENGTHS, strength);
}

/** A rule that nobody has said anything of: the agent judges itself when it applies. */
export const newRule = (id: string): PlaybookRule => ({ id, mode: "on-demand", when: "", strength: "soft" });

/**
 * What somebody changed from `before` to `after`, made again on what others made of the rules meanwhile. Where both wrote
 * the same words, theirs give way, and `gaveWay` hears of them. A rule that one removed and the other changed stays.
 */
export function changeAgain(
  before: readonly PlaybookRule[],
  after: readonly PlaybookRule[],
  now: readonly PlaybookRule[],
  gaveWay: (theirs: PlaybookRule) => void,
): PlaybookRule[] {
  const [old, mine, others] = [byId(before), byId(after), byId(now)];
  const isAsBefore = (rule: PlaybookRule) => {
    const was = old.get(rule.id);
    return !!was && sameRules([was], [rule]);
  };
  const kept = after.flatMap((rule) => {
    const theirs = others.get(rule.id);
    if (!theirs) return isAsBefore(rule) ? [] : rule;
    const was = old.get(rule.id) ?? newRule(rule.id);
    const when = bothWords(was.when, rule.when, theirs.when);
    if (when === undefined) gaveWay(theirs);
    return {
      id: rule.id,
      mode: rule.mode === was.mode ? theirs.mode : rule.mode,
      when: when ?? rule.when,
      strength: rule.strength === was.strength ? theirs.strength : rule.strength,
    };
  });
  return [...kept, ...now.filter((rule) => !mine.has(rule.id) && !isAsBefore(rule))];
}

export const sameRules = (some: readonly PlaybookRule[], others: readonly PlaybookRule[]): boolean =>
  some.length === others.length &&
  some.every(({ id, mode, when, strength }, at) => {
    const other = others[at]!;
    return id === other.id && mode === other.mode && when === other.when && strength === other.strength;
  });

const byId = (rules: readonly PlaybookRule[]) => new Map(rules.map((rule) => [rule.id, rule]));

/** From the broadest list to the most specific: a later rule for the same item takes the place of the earlier one. */
export function merge(levels: readonly (readonly PlaybookRule[])[]): PlaybookRule[] {
  const rules = new Map<string, PlaybookRule>();
  for (const rule of levels.flat()) rules.set(rule.id, rule);
  return [...rules.values()];
}
