// What the books answer: costs, tokens and allowances of the last days.
import { midnight } from "../../shared/times";
import {
  AMOUNTS,
  addFigures,
  allTokens,
  type DailyReport,
  type DailySpender,
  DIMENSIONS,
  type Figures,
  type Measure,
  noFigures,
  type Overview,
  type ShareReport,
  type Spender,
  type TokenMix,
} from "../../shared/usage/reports";
import type { Books } from "./books";

const MEASURES = Object.keys(AMOUNTS) as Measure[];

/** The midnights of so many days, the one of `now` last. */
const lastDays = (now: number, count: number): number[] =>
  Array.from({ length: count }, (_, n) => midnight(now, n + 1 - count));

/** Adds up some days; of the last one only what was before that hour. */
export function sumOf(books: Books, days: readonly number[], untilHour = 24): Figures {
  // A day without entries adds nothing. With `untilHour` 14 the last day gives its hours 0 to 13,
  // so what came at 13:59 counts and what came at 14:01 doesn't.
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
  // Told apart by identity: an agent who was there on several days counts once only if the books
  // hand out the same object for each.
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
  // With 3 days on 28 October these are the 23rd to the 25th, right before the 26th to the 28th.
  const earlier = lastDays(midnight(now, -count), count);
  // The first entry may fall on the first of the earlier days at the latest. With 5 days on 28
  // October that is the 19th; if the ledger begins on the 21st, that is too late, and `before`
  // stays at zero.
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

export function dailyReport(books: Books, count: number, now: number): DailyReport {
  const days = lastDays(now, count);
  // A function, since the sums are added up in place: spenders that shared one would get each
  // other's figures.
  const blank = () => ({ total: noFigures(), daily: { money: days.map(() => 0), tokens: days.map(() => 0) } });
  const all = blank();
  const found = new Map(DIMENSIONS.map((dimension) => [dimension, new Map<Spender, typeof all>()]));
  const add = (to: typeof all, day: number, figures: Figures, amounts: Record<Measure, number>) => {
    addFigures(to.total, figures);
    for (const measure of MEASURES) to.daily[measure][day]! += amounts[measure];
  };
  for (const [n, at] of days.entries()) {
    for (const [who, figures] of books.day(at)?.by ?? []) {
      const amounts = { money: AMOUNTS.money(figures), tokens: AMOUNTS.tokens(figures) };
      add(all, n, figures, amounts);
      for (const [dimension, spenders] of found) {
        // What has no spender here, such as work without a model, is still in `all`, so one
        // dimension can add up to less than the total.
        const spender = who[dimension];
        if (!spender) continue;
        const own = spenders.get(spender) ?? blank();
        spenders.set(spender, own);
        add(own, n, figures, amounts);
      }
    }
  }
  // Spenders with neither money nor tokens drop out here; of equal costs, the one with more tokens
  // comes first.
  const by = Object.fromEntries(
    [...found].map(([dimension, spenders]) => [
      dimension,
      [...spenders]
        .map(([spender, { total, daily }]): DailySpender => ({ ...spender, ...total, daily }))
        .filter((one) => MEASURES.some((measure) => AMOUNTS[measure](one) > 0))
        .sort((a, b) => b.usd - a.usd || allTokens(b.tokens) - allTokens(a.tokens)),
    ]),
  );
  return { days, ...all, by: by as DailyReport["by"] };
}

/** `account` is the key of a login. */
export function tokenMix(books: Books, count: number, account: string | undefined, now: number): TokenMix {
  const total = noFigures();
  const models = new Map<Spender, Figures>();
  for (const at of lastDays(now, count)) {
    for (const [who, figures] of books.day(at)?.by ?? []) {
      if (!who.model || allTokens(figures.tokens) === 0) continue;
      if (account !== undefined && who.account.key !== account) continue;
      // `addFigures` adds into its first argument, so a model starts with figures of its own and
      // those in the books stay as they are.
      models.set(who.model, addFigures(models.get(who.model) ?? noFigures(), figures));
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
  // Day 0 of the next month is the last one of this month: year 2024, month 1 gives 29.
  const length = new Date(year, month + 1, 0).getDate();
  const days = Array.from({ length }, (_, n) => new Date(year, month, n + 1).getTime());
  // `peaks` is looked up by these exact midnights. A peak of 0 is a reading and keeps its
  // allowance in the report; one with nothing but null in the month is left out.
  const allowances = [...books.allowances()].flatMap(({ peaks, kind: own, ...allowance }) => {
    const shown = days.map((day) => peaks.get(day) ?? null);
    return own === kind && shown.some((peak) => peak !== null) ? [{ ...allowance, peaks: shown }] : [];
  });
  return { days, allowances };
}
