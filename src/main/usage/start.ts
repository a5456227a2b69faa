import type { Records } from "../agents/crew/records";
import type { Frame } from "../app/start";
import type { Detector } from "../programs/programs";
import type { AgentProvider, RunProgram } from "../providers/provider";
import { providerOf, providers } from "../providers/registry";
import { createAllowances } from "./allowances";
import { ledgerRequests } from "./requests";
import { createUsage } from "./usage";

interface Needs extends Frame {
  records: Records;
  detect: Detector;
  runAs(provider: AgentProvider, account: string): RunProgram;
  forgetAnswers(): void;
}

export function startUsage({ home, dispatch, prefs, records, detect, runAs, forgetAnswers }: Needs) {
  const usage = createUsage(home);
  const allowances = createAllowances({
    providers: providers(),
    accounts: () => prefs.get().accounts,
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
