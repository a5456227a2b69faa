/*
 * Creates the usage and the allowances, which get the usage's own functions for known limits and
 * for recording, then registers the requests that both of them answer.
 */
import type { With } from "../made";
import { providerOf, providers } from "../providers/registry";
import { createAllowances } from "./allowances";
import { ledgerRequests } from "./requests";
import { createUsage } from "./usage";

type Needs = With<"records" | "detect" | "runAs" | "forgetAnswers">;

export function startUsage({ home, dispatch, prefs, records, detect, runAs, forgetAnswers }: Needs) {
  const usage = createUsage(home);
  const allowances = createAllowances({
    providers: providers(),
    accounts: () => prefs.get().accounts,
    // `detect` is asked only when no agent in the records belongs to this provider.
    inUse: async (provider) =>
      records.all().some((agent) => providerOf(agent) === provider) || (await detect(provider)).state === "ready",
    runAs,
    forgetAnswers,
    reported: usage.limitsOf,
    record: usage.record,
  });
  dispatch.handle({
    "get-usage": usage.limits,
    "limits:get": (_, refresh) => allowances(refresh === true),
    ...ledgerRequests(usage),
  });
  return { usage };
}
