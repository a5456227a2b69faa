import type { Handlers } from "../../../bridge/table";
import type { Terminals } from "../terminals";

/** The person's own terminals; keys, sizes and kept output go the way of the agents' terminals. */
export function terminalsRequests(terminals: Terminals): Handlers {
  return {
    "shell:open": (_, folder) => terminals.open(String(folder)),
    "shell:close": (_, id) => terminals.close(id),
    "shell:list": () => terminals.list(),
    "shell:processes": () => terminals.processes(),
  };
}
