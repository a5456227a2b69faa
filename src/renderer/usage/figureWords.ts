// How the figures of reports read.

import { accountName } from "../../shared/accounts";
import { dollars, grouped, shortCount } from "../../shared/amounts";
import type { Preferences } from "../../shared/preferences";
import type { ProviderSummary } from "../../shared/providers";
import { durationLabel } from "../../shared/times";
import { allTokens, type Dimension, type Figures, type Spender } from "../../shared/usage/reports";
import { momentLabel } from "../ui/days";

/** With "≈" where a part of it was worked out from the price list. */
export function money(usd: number, estimated = 0): string {
  const amount = usd > 0 && usd < 0.005 ? "<$0.01" : dollars(usd);
  return estimated > 0 ? `≈ ${amount}` : amount;
}

export const moneyAxis = (usd: number): string => (Number.isInteger(usd) ? `$${grouped(usd)}` : dollars(usd));

/** Some months of twenty agents come to billions. */
export const tokenCount = (count: number): string =>
  count < 999_950_000 ? shortCount(count) : `${grouped(Number((count / 1e9).toFixed(1)))}B`;

/** "<1%" for the least. */
export function percentOf(part: number, all: number): string {
  const pct = all > 0 ? (part / all) * 100 : 0;
  return pct > 0 && pct < 0.5 ? "<1%" : `${Math.round(pct)}%`;
}

/** "+12%" against what was before; undefined without anything to compare. */
export function change(now: number, before: number): string | undefined {
  if (before <= 0) return undefined;
  const pct = Math.round((now / before - 1) * 100);
  if (pct >= 900) return `×${Math.round(now / before)}`;
  return `${pct > 0 ? "+" : pct < 0 ? "−" : "±"}${Math.abs(pct)}%`;
}

/** What was paid for took some, but not every answer can be counted. */
export const areTokensUnknown = ({ tokens, usd }: Figures): boolean => allTokens(tokens) === 0 && usd > 0;

interface Told {
  amount(figures: Figures): number;
  /** Undefined for what a program doesn't tell: some have no price, others only totals. */
  words(figures: Figures): string | undefined;
}

/** How each figure reads, wherever it is shown. */
const TOLD: Record<Exclude<keyof Figures, "estimated">, Told> = {
  usd: {
    amount: ({ usd }) => usd,
    // A program books what a helping model costs on the one it helps: that isn't "$0.00".
    words: ({ usd, estimated, tokens }) => (usd === 0 && allTokens(tokens) > 0 ? undefined : money(usd, estimated)),
  },
  tokens: {
    amount: ({ tokens }) => allTokens(tokens),
    words: (figures) => (areTokensUnknown(figures) ? undefined : tokenCount(allTokens(figures.tokens))),
  },
  requests: {
    amount: ({ requests }) => requests,
    words: ({ requests, tokens, usd }) =>
      requests === 0 && (usd > 0 || allTokens(tokens) > 0) ? undefined : grouped(requests),
  },
  workMs: { amount: ({ workMs }) => workMs, words: ({ workMs }) => durationLabel(workMs) },
};
export type FigureName = keyof typeof TOLD;

export const figureWords = (name: FigureName, figures: Figures): string =>
  TOLD[name].words(figures) ?? (name === "usd" ? "–" : "not known");

/** With what it was before. */
export function figureNow(name: FigureName, now: Figures, before: Figures) {
  const { amount, words } = TOLD[name];
  return { value: figureWords(name, now), change: words(now) && change(amount(now), amount(before)) };
}

interface Names {
  prefs?: Pick<Preferences, "accounts" | "ownNames">;
  providers?: readonly ProviderSummary[];
}

/** Names for all of them. Two projects may each have an ann, and a project one after the other. */
export function namesFor(dimension: Dimension, all: readonly Spender[], known: Names): (one: Spender) => string {
  return (one) => {
    const name = spenderName(dimension, one, known);
    const { project, until = 0 } = one;
    if (!project) return name;
    const called = all.filter((other) => other.name === one.name);
    const here = called.filter((other) => other.project === project);
    const where = here.length < called.length ? ` · ${project}` : "";
    return `${name}${where}${here.some((other) => (other.until ?? 0) > until) ? ` · until ${momentLabel(until)}` : ""}`;
  };
}

/** What a person calls whoever spent something. */
export function spenderName(
  dimension: Dimension,
  { name, provider = "" }: Spender,
  { prefs, providers }: Names,
): string {
  const program = (id: string) => providers?.find((one) => one.id === id)?.label ?? id;
  if (dimension === "provider") return program(name);
  if (dimension !== "account") return name;
  const login = accountName(prefs?.accounts ?? [], name, provider, prefs?.ownNames ?? {});
  return (providers?.length ?? 0) > 1 ? `${login} · ${program(provider)}` : login;
}
