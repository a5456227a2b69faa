// What the books answer: costs, tokens and allowances of the last days.
import { midnight } from "../../shared/times";
import {
  type DailyReport,
  type DailySpender,
  DIMENSIONS,
  type Dimension,
  type Figures,
  type Overview,
  type ShareReport,
  type Spender,
  type TokenMix,
  type Tokens,
} from "../../shared/usage/reports";
import { addFigures, type Books, noFigures } from "./books";

const allTokens = ({ input, cacheRead, cacheWrite, output }: Tokens): number => input + cacheRead + cacheWrite + output;

/** The midnights of so many days, the one of `now` last. */
const lastDays = (now: number, count: number): number[] =>
  Array.from({ length: count }, (_, n) => midnight(now, n + 1 - count));

/** Adds up some days; of the last one only what was before that hour. */
export function sumOf(books: Books, days: readonly number[], untilHour = 24): Figures {
  const sum = noFigures();
  for (const [n, at] of days.entries()) {
    const day = books.day(at);
    if (!day) continue;
    if (n < days.length - 1 || untilHour === 24) addFigures(sum, day.total);
    else for (const hour of day.hours.slice(0, untilHour)) addFigures(sum, hour);
  }
  return sum;
}

export function overview(books: Books, count: number, now: number): Overview {
  const days = lastDays(now, count);
  const agents = new Set<Spender>();
  let activeDays = 0;
  let costliest: Overview["costliest"] = null;
  for (const at of days) {
    const day = books.day(at);
    if (!day) continue;
    activeDays += 1;
    for (const { agent } of day.by.keys()) agents.add(agent);
    if (day.total.usd > (costliest?.usd ?? 0)) costliest = { day: at, usd: day.total.usd };
  }
  const earlier = lastDays(midnight(now, -count), count);
  const since = books.since();
  // Against days of which only some were recorded, everything would seem to have grown.
  const isKnown = since !== null && since < midnight(earlier[0]!, 1);
  return {
    total: sumOf(books, days),
    before: isKnown ? sumOf(books, earlier, new Date(now).getHours()) : noFigures(),
    activeDays,
    agents: agents.size,
    costliest,
    since,
  };
}

function dailyReport(books: Books, days: number[], amount: (figures: Figures) => [number, estimated: number]) {
  const found = new Map<Dimension, Map<Spender, DailySpender>>(DIMENSIONS.map((dimension) => [dimension, new Map()]));
  const blank = () => ({ total: 0, estimated: 0, daily: days.map(() => 0) });
  const all = blank();
  const add = (to: typeof all, day: number, [spent, estimated]: [number, number]) => {
    to.total += spent;
    to.estimated += estimated;
    to.daily[day]! += spent;
  };
  for (const [n, at] of days.entries()) {
    for (const [who, figures] of books.day(at)?.by ?? []) {
      const spent = amount(figures);
      if (spent[0] === 0) continue;
      add(all, n, spent);
      for (const dimension of DIMENSIONS) {
        const spender = who[dimension];
        if (!spender) continue;
        const own = found.get(dimension)!;
        if (!own.has(spender)) own.set(spender, { ...spender, ...blank() });
        add(own.get(spender)!, n, spent);
      }
    }
  }
  const by = Object.fromEntries(
    [...found].map(([dimension, own]) => [dimension, [...own.values()].sort((a, b) => b.total - a.total)]),
  );
  return { days, ...all, by: by as DailyReport["by"] };
}

export const costReport = (books: Books, count: number, now: number): DailyReport =>
  dailyReport(books, lastDays(now, count), ({ usd, estimated }) => [usd, estimated]);

export const tokensReport = (books: Books, count: number, now: number): DailyReport =>
  dailyReport(books, lastDays(now, count), ({ tokens }) => [allTokens(tokens), 0]);

/** `account` is the key of a login. */
export function tokenMix(books: Books, count: number, account: string | undefined, now: number): TokenMix {
  const total = noFigures();
  const models = new Map<Spender, Figures>();
  for (const at of lastDays(now, count)) {
    for (const [who, figures] of books.day(at)?.by ?? []) {
      if (!who.model || allTokens(figures.tokens) === 0) continue;
      if (account !== undefined && who.account.key !== account) continue;
      const own = models.get(who.model) ?? noFigures();
      models.set(who.model, own);
      addFigures(own, figures);
      addFigures(total, figures);
    }
  }
  return {
    total: total.tokens,
    models: [...models]
      .map(([model, { tokens }]) => ({ ...model, tokens }))
      .sort((a, b) => allTokens(b.tokens) - allTokens(a.tokens)),
  };
}

/** January is 0. */
export function shareReport(books: Books, year: number, month: number, kind: string): ShareReport {
  const length = new Date(year, month + 1, 0).getDate();
  const days = Array.from({ length }, (_, n) => new Date(year, month, n + 1).getTime());
  const allowances = [...books.allowances()].flatMap(({ peaks, kind: own, ...allowance }) => {
    const shown = days.map((day) => peaks.get(day) ?? null);
    return own === kind && shown.some((peak) => peak !== null) ? [{ ...allowance, peaks: shown }] : [];
  });
  return { days, allowances };
}
