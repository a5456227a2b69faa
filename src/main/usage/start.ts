import type { Frame } from "../app/start";
import { ledgerRequests } from "./requests";
import { createUsage } from "./usage";

export function startUsage({ home, dispatch }: Frame) {
  const usage = createUsage(home);
  dispatch.handle({ "get-usage": usage.limits, ...ledgerRequests(usage) });
  return { usage };
}
