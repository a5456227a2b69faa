import type { Frame } from "../app/start";
import { usageRequests } from "./requests";
import { createUsage } from "./usage";

export function startUsage({ home, dispatch }: Frame) {
  const usage = createUsage(home);
  dispatch.handle(usageRequests(usage));
  return { usage };
}
