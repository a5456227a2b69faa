// How the figures of reports read.

import { accountName } from "../../shared/accounts";
import { dollars, grouped, shortCount } from "../../shared/amounts";
import type { Preferences } from "../../shared/preferences";
import type { ProviderSummary } from "../../shared/providers";
import { allTokens, type Dimension, type Figures, type Spender } from "../../shared/usage/reports";

/** With "≈" where a part of it was worked out from the price list. */
export function money(usd: number, estimated = 0): string {
  const amount = usd > 0 && usd < 0.005 ? "<$0.01" : dollars(usd);
  return estimated > 0 ? `≈ ${amount}` : amount;
}

export const moneyAxis = (usd: number): string => (Number.isInteger(usd) ? `$${grouped(usd)}` : dollars(usd));

/** Some months of twenty agents come to billions. */
export const tokenCount = (count: number): string =>
  count < 999_950_000 ? shortCount(count) : `${grouped(Number((count / 1e9).toFixed(1)))}B`;

/** A program may tell no price, and it books what a helping model costs on the one it helps: that isn't "$0.00". */
export const price = (usd: number, estimated: number, tokens: number): string =>
  usd === 0 && tokens > 0 ? "–" : money(usd, estimated);

/** What was paid for took some, but not every answer can be counted. */
export const areUnknown = (tokens: number, usd: number): boolean => tokens === 0 && usd > 0;
export const tokensUsed = (tokens: number, usd: number): string =>
  areUnknown(tokens, usd) ? "not known" : tokenCount(tokens);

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

type Used = Pick<Figures, "tokens" | "usd">;

export function tokenChange(now: Used, before: Used): string | undefined {
  const tokens = allTokens(now.tokens);
  return areUnknown(tokens, now.usd) ? undefined : change(tokens, allTokens(before.tokens));
}

interface Names {
  prefs?: Pick<Preferences, "accounts" | "ownNames">;
  providers?: readonly ProviderSummary[];
}

/** Names for all of them; two projects may each have an ann. */
export function namesFor(dimension: Dimension, all: readonly Spender[], known: Names): (one: Spender) => string {
  const count = new Map<string, number>();
  for (const { name } of all) count.set(name, (count.get(name) ?? 0) + 1);
  return (one) => {
    const name = spenderName(dimension, one, known);
    return one.project && count.get(one.name)! > 1 ? `${name} · ${one.project}` : name;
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
