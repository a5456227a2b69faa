// Allowances of several logins, and what agents spent: for whatever shows them.

import type { LimitWindow } from "../../src/shared/limitWindows";
import type { Account } from "../../src/shared/projects";
import { midnight, weekStartOf } from "../../src/shared/times";
import {
  allTokens,
  type DailyReport,
  type DailySpender,
  type Figures,
  type Overview,
  type ShareReport,
  type Spender,
  type Tokens,
  type WeekReport,
} from "../../src/shared/usage/reports";
import type { Answers } from "./stage";

const HOUR = 3_600_000;

/**
 * These ids are the ones the limits and the busy office's logins name, so a changed id has to
 * change there as well.
 */
export const ACCOUNTS: Account[] = [
  { id: "studio", name: "Studio", provider: "claude" },
  { id: "client", name: "Moor & Sons, the client with the long name", provider: "claude" },
];

/**
 * The hours count from the moment of the call and may be negative: -1 gives a window whose reset
 * lies an hour in the past. A model is added to the group in brackets, as in "Claude Code (Opus)".
 */
const left = (account: string, kind: LimitWindow["kind"], remainingPct: number, hours: number, model = "") => ({
  provider: "claude",
  group: `Claude Code${model && ` (${model})`}`,
  kind,
  remainingPct,
  resetsAt: new Date(Date.now() + hours * HOUR).toISOString(),
  account,
});

/**
 * Built anew at each call, so the reset times keep their distance from now. The filter keeps the
 * windows of the accounts asked for: ["studio"] leaves two of the seven.
 */
export const limits = (accounts = ["", "studio", "client"]): LimitWindow[] =>
  [
    left("", "five_hour", 62, 2.2),
    left("", "weekly", 26, 83),
    left("", "weekly", 4, 83, "Opus"),
    left("studio", "five_hour", 95, 4.7),
    left("studio", "weekly", 79, 122),
    left("client", "five_hour", 100, -1),
    left("client", "weekly", 88, 31),
  ].filter(({ account }) => accounts.includes(account));

// A made-up ledger: what so many agents cost and did on the last days.

const DAY = 24 * HOUR;

export interface Office {
  /**
   * An agent's place in this list, not its name, decides what it spends and which project, model
   * and login its spending goes to. Reordering the names moves the figures.
   */
  agents: readonly string[];
  projects: readonly string[];
  logins: readonly string[];
  /** Nobody was told how many tokens were used. */
  untold?: boolean;
  /** Since so many days. */
  since: number;
}

/**
 * 140 days are enough for a report over 30 days and the 30 before it, both with spending.
 */
export const BUSY: Office = {
  agents: "ann bob cleo dev eve finn gus".split(" "),
  projects: ["shop", "infrastructure", "notes"],
  logins: ["", "studio", "client"],
  since: 140,
};

/** The agents' as the crew has them; everything else goes by its name. */
const idOf = (name: string) => (BUSY.agents.includes(name) ? `agent-${BUSY.agents.indexOf(name)}` : name);

const MODELS = ["Opus 4.8", "Sonnet 5.1", "Haiku 4.5"];

/** The same figures each time, some days quiet. */
function spent(who: number, daysAgo: number): number {
  // Days 0 and 6 are Sunday and Saturday. Then the first agent alone spends a little, so weekends
  // are low but not empty.
  const weekday = new Date(Date.now() - daysAgo * DAY).getDay();
  if (weekday === 0 || weekday === 6) return who === 0 ? 0.1 : 0;
  // Keeps the fraction of a large sine product: a number from 0 up to 1 that looks random but
  // depends on the agent and the days ago alone. Reports of different lengths therefore agree
  // about the same day.
  const wave = Math.abs(Math.sin(who * 12.9898 + daysAgo * 78.233) * 43758.5453) % 1;
  // A wave under 0.15 is a quiet day. Above it the scale shrinks with the agent's place: the first
  // spends up to 3.4 dollars a day, the seventh up to 3.4 / 4.6, about 0.74.
  return wave < 0.15 ? 0 : (wave * 3.4) / (1 + who * 0.6);
}

/**
 * Oldest first, today last: a count of 3 asks for the offsets -2, -1 and 0.
 */
const midnights = (count: number) => Array.from({ length: count }, (_, n) => midnight(Date.now(), n + 1 - count));
/**
 * The starting 0 makes an empty list add up to 0; without it reduce would throw for an office with
 * no agents.
 */
const add = (values: readonly number[]) => values.reduce((all, value) => all + value, 0);
const TOKENS_A_DOLLAR = 610_000;

/**
 * The four shares add up to 1, so the mix keeps the number of tokens: 100,000 become 3,000,
 * 90,000, 5,000 and 2,000.
 */
const mixOf = (tokens: number): Tokens => ({
  input: tokens * 0.03,
  cacheRead: tokens * 0.9,
  cacheWrite: tokens * 0.05,
  output: tokens * 0.02,
});

/**
 * Works out each agent's money per day, then adds the same values up in several ways: over
 * everybody, and by agent, model, project, login and provider.
 */
function daily(office: Office, count: number): DailyReport {
  const { agents, projects, logins, since, untold } = office;
  const days = midnights(count);
  // Entry n lies count - 1 - n days back, and days before the office began cost nothing. With a
  // count of 30 and a since of 5, entries 0 to 24 are zero and 25 to 29 hold spending; a since of
  // 0 leaves them all zero.
  const of = (who: number) => days.map((_, n) => (count - n > since ? 0 : spent(who, count - 1 - n)));
  // An untold office keeps its money and gets zero tokens, both in the total and day by day.
  const sums = (values: number[]) => ({
    total: figures(add(values), untold),
    daily: { money: values, tokens: values.map((usd) => (untold ? 0 : usd * TOKENS_A_DOLLAR)) },
  });
  const spenders = (names: readonly string[], more: Partial<DailySpender> = {}) =>
    names
      .map((name, place): DailySpender => {
        // Deals the agents out in turn over the names. Seven agents over three projects give the
        // first project agents 0, 3 and 6, the second 1 and 4, the third 2 and 5. Each agent lands
        // on one name, so every breakdown adds up to the same total.
        const own = agents.flatMap((_, who) => (who % names.length === place ? [of(who)] : []));
        const { total, daily } = sums(days.map((_, n) => add(own.map((values) => values[n]!))));
        return { key: idOf(name), name, ...total, daily, ...more };
      })
      .filter(({ usd }) => usd > 0)
      .sort((a, b) => b.usd - a.usd);
  return {
    days,
    ...sums(days.map((_, n) => add(agents.map((_, who) => of(who)[n]!)))),
    by: {
      agent: spenders(agents, { provider: "claude", project: "shop" }),
      model: spenders(MODELS.slice(0, agents.length)),
      project: spenders(projects),
      account: spenders(logins, { provider: "claude" }),
      provider: spenders(["claude"]),
    },
  };
}

/**
 * Derives all the rest from the money, so the figures agree with each other: 2 dollars make
 * 1,220,000 tokens, 28 requests and 1.8 hours of work.
 */
const figures = (usd: number, untold = false): Figures => ({
  usd,
  estimated: 0,
  tokens: mixOf(untold ? 0 : usd * TOKENS_A_DOLLAR),
  requests: Math.round(usd * 14),
  workMs: usd * 0.9 * HOUR,
});

/**
 * The time before comes from a report twice as long, less this one: for 30 days, the total of 60
 * minus that of the last 30. That holds because a day's spending doesn't depend on the report's
 * length.
 */
function overview(office: Office, count: number): Overview {
  const report = daily(office, count);
  const { money } = report.daily;
  // With nothing spent this isn't above 0 and there is no costliest day. When two days tie,
  // indexOf picks the earlier.
  const most = Math.max(...money);
  return {
    total: report.total,
    before: figures(daily(office, 2 * count).total.usd - report.total.usd),
    activeDays: money.filter(Boolean).length,
    agents: report.by.agent.length,
    costliest: most > 0 ? { day: report.days[money.indexOf(most)]!, usd: most } : null,
    since: office.since > 0 ? midnight(Date.now(), -office.since) : null,
  };
}

/** Of each login's week by now: the rest is left. */
const USED = [74, 21, 12];

/**
 * Months count from 0, as in Date: 0 is January.
 */
function share(office: Office, year: number, month: number): ShareReport {
  // Day 0 of the following month is the last day of this one: month 1 of 2024 gives 29. December
  // rolls over into the next year and gives 31.
  const length = new Date(year, month + 1, 0).getDate();
  const days = Array.from({ length }, (_, n) => new Date(year, month, n + 1).getTime());
  return {
    days,
    allowances: office.logins.map((account, at) => ({
      provider: "claude",
      account,
      group: "Claude Code",
      peaks: days.map((day, n) => {
        // Days to come have no peak, nor do the 9th, 18th and 27th, which leaves gaps in the
        // month.
        if (day > Date.now() || n % 9 === 8) return null;
        // Other days climb for seven days and start again: the first login goes from about 13.9 on
        // the 1st to 97 on the 7th, the second reaches 67, the third 37. Today's value is looked
        // up by the login's place, so each login needs an entry in USED.
        return day === midnight(Date.now()) ? USED[at]! : (((n % 7) + 1) * (97 - at * 30)) / 7;
      }),
    })),
  };
}

function week(office: Office, at = Date.now()): WeekReport {
  const running = weekStartOf(Date.now());
  const first = weekStartOf(Date.now() - office.since * DAY);
  // Holds the asked-for week between the office's first and the running one: an earlier time gives
  // the first week, a later one the running week.
  const start = Math.min(running, Math.max(first, weekStartOf(at)));
  const days = Array.from({ length: 7 }, (_, n) => midnight(start, n));
  // Rounded because a change of the clocks makes a day of 23 or 25 hours: 167 hours are 6.96 days
  // and have to count as 7.
  const daysAgo = (day: number) => Math.round((midnight(Date.now()) - day) / DAY);
  const cost = (who: number, day: number) => (day > Date.now() || !office.since ? 0 : spent(who, daysAgo(day)));
  const sums = office.agents.map((_, who) => add(days.map((day) => cost(who, day))));
  const total = add(sums);
  // Deals the agents out over the names as the daily report does, here from each agent's sum for
  // the week.
  const of = (names: readonly string[], more: Partial<Spender> = {}) =>
    names
      .map((name, place) => ({
        ...{ key: idOf(name), name, ...more },
        ...figures(add(sums.filter((_, who) => who % names.length === place))),
      }))
      .filter(({ usd }) => usd > 0)
      .sort((a, b) => b.usd - a.usd);
  // Sorted by money, so the first is the one who spent most; that agent also gets the longest run
  // below, or there is none when nobody spent.
  const agents = of(office.agents, { provider: "claude", project: office.projects[0] });
  return {
    start,
    end: midnight(start, 7),
    earlier: start > first ? midnight(start, -7) : null,
    later: start < running ? midnight(start, 7) : null,
    total: figures(total, office.untold),
    before: figures(total * 0.84),
    days: days.map((day) => ({ day, ...figures(add(office.agents.map((_, who) => cost(who, day)))) })),
    workByHour: days.map((day) =>
      Array.from({ length: 24 }, (_, hour) => {
        // Work runs from 8 to 21 as half a sine wave: about 0.21 of the height at 8 and 21, 0.99
        // at 14 and 15. On a day of 2 dollars the hour from 14 gets 2 × 0.99 × 0.1 hours, about 12
        // minutes.
        const share = hour < 8 || hour > 21 ? 0 : Math.max(0, Math.sin(((hour - 7) / 15) * Math.PI));
        return add(office.agents.map((_, who) => cost(who, day))) * share * 0.1 * HOUR;
      }),
    ),
    agents,
    projects: of(office.projects),
    models: of(MODELS),
    longest: agents[0] ? { ...agents[0], at: midnight(start, 1) + 14.1 * HOUR, ms: 2.23 * HOUR } : null,
  };
}

/**
 * Each answer works its report out when asked, so one ledger follows the clock. Days left out mean
 * 30.
 */
export function ledger(office: Office): Answers {
  return {
    "ledger:overview": (days = 30) => overview(office, days),
    "ledger:usage": (days = 30) => daily(office, days),
    "ledger:tokenMix": (days = 30, account) => {
      const { by, total } = daily(office, days);
      // For a given account the mix is a fifth of the whole, in the total and in each model alike,
      // so the parts still add up.
      const part = ({ tokens }: Figures) => mixOf(allTokens(tokens) * (account ? 0.2 : 1));
      return {
        total: part(total),
        models: by.model.map((model) => ({ key: model.key, name: model.name, tokens: part(model) })),
      };
    },
    "ledger:week": (at) => week(office, at),
    "ledger:share": (year, month) => share(office, year, month),
  };
}
