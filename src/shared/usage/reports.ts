// What the usage ledger answers to people: what it cost, who spent it, and how one week was against the last.
// Days, weeks and months are those of the person's clock; a moment is in ms.

/** Apart, since they cost so differently. */
export interface Tokens {
  input: number;
  cacheRead: number;
  cacheWrite: number;
  output: number;
}

export const allTokens = (tokens: Tokens): number => TOKENS.reduce((all, key) => all + tokens[key], 0);

/** Everything that is counted, over some time. */
export interface Figures {
  usd: number;
  /** The part of it that was worked out from the price list, since the program told no price. */
  estimated: number;
  tokens: Tokens;
  /** Requests to a model. */
  requests: number;
  /** How long agents were at work, each counted by itself. */
  workMs: number;
}

export const noFigures = (): Figures => ({
  usd: 0,
  estimated: 0,
  tokens: { input: 0, cacheRead: 0, cacheWrite: 0, output: 0 },
  requests: 0,
  workMs: 0,
});

const { tokens: noTokens, ...noCounts } = noFigures();
const COUNTS = Object.keys(noCounts) as (keyof typeof noCounts)[];
const TOKENS = Object.keys(noTokens) as (keyof Tokens)[];

/** Adds to figures of the caller's own, and gives them back: a year has too many to make new ones for each sum. */
export function addFigures(to: Figures, more: Figures): Figures {
  for (const key of COUNTS) to[key] += more[key];
  for (const key of TOKENS) to.tokens[key] += more.tokens[key];
  return to;
}

/** What is drawn by day, and what of somebody's figures it counts. */
export const AMOUNTS = {
  money: ({ usd }: Figures) => usd,
  tokens: ({ tokens }: Figures) => allTokens(tokens),
};
export type Measure = keyof typeof AMOUNTS;

/** Whom something was spent by or for. */
export interface Spender {
  key: string;
  /** An agent's last name, a model's name, a project's folder name; the id of a program or a login (empty: its own). */
  name: string;
  /** Of agents and logins: their program. */
  provider?: string;
  /** Of agents. */
  project?: string;
  /** Of agents: the last that is known of them. */
  until?: number;
}

export const DIMENSIONS = ["provider", "account", "project", "model", "agent"] as const;
export type Dimension = (typeof DIMENSIONS)[number];

/** The key figures of the last days, today included, and of as many before them: up to the same hour as today. */
export interface Overview {
  total: Figures;
  /** Nothing where the ledger doesn't reach back over all of them. */
  before: Figures;
  /** Days on which something was spent or done, and agents that did it. */
  activeDays: number;
  agents: number;
  /** The day that cost most. */
  costliest: { day: number; usd: number } | null;
  /** When the ledger begins. */
  since: number | null;
}

/** One amount for each of a report's days. */
export type Daily = Record<Measure, number[]>;

export interface DailySpender extends Spender, Figures {
  daily: Daily;
}

/** What was spent and done on the last days, and by whom. */
export interface DailyReport {
  /** Each day's midnight, today last. */
  days: number[];
  total: Figures;
  daily: Daily;
  /** Those who spent money or tokens. Most money first; without any, most tokens. */
  by: Record<Dimension, DailySpender[]>;
}

/** What kinds of tokens a login used, and how many of each with which model; most first. */
export interface TokenMix {
  total: Tokens;
  models: (Spender & { tokens: Tokens })[];
}

/** How far each allowance was used up on the days of one month. */
export interface ShareReport {
  /** Each day's midnight. */
  days: number[];
  allowances: {
    provider: string;
    /** Empty for the program's own login. */
    account: string;
    group: string;
    /** The highest share used on each day, in percent; null on a day without a reading. */
    peaks: (number | null)[];
  }[];
}

/** One week of the agents' work, from Monday to Sunday. */
export interface WeekReport {
  start: number;
  /** The next Monday. */
  end: number;
  /** Weeks to go on to, by their start: null before the ledger's first, and after the running one. */
  earlier: number | null;
  later: number | null;
  total: Figures;
  /** The week before; while this one runs, only up to the same weekday and hour. */
  before: Figures;
  days: (Figures & { day: number })[];
  /** Time at work in each hour of each day, from Monday 0:00: 7 × 24. */
  workByHour: number[][];
  /** Most work first. */
  agents: (Spender & Figures)[];
  projects: (Spender & Figures)[];
  /** Most money first. */
  models: (Spender & Figures)[];
  /** The longest time that an agent worked without a pause. */
  longest: (Spender & { at: number; ms: number }) | null;
}
