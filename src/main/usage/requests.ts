import type { Handlers } from "../../bridge/table";
import type { Usage } from "./usage";

export function usageRequests({ limits }: Pick<Usage, "limits">): Handlers {
  return { "get-usage": limits };
}
