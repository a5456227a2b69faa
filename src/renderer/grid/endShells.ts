/*
 * Stands between a wish to close shells and the closing: it looks up what runs in them, asks if
 * need be, and calls `act` unless the answer is no.
 */
import { listed } from "../../shared/words";
import { isBusy } from "../text/terminal/shells";
import type { Ask } from "../ui/AskContext";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";

/** Does what ends these shells; while a command runs in one, only when the person says so. */
export function endShells(ids: readonly string[], ask: Ask, act: () => void): Promise<void> {
  return run(async () => {
    const processes = ids.length ? await qm.shellProcesses() : {};
    // Idle shells add nothing: of three with only `make` running, this is ["make"], and the title
    // asks "Stop make?".
    const running = ids.flatMap((id) => (isBusy(processes[id]) ? processes[id]!.front : []));
    const one = running.length === 1;
    const sure =
      !running.length ||
      (await ask({
        title: one ? `Stop ${running[0]}?` : `Stop what runs in ${running.length} terminals?`,
        body: `${listed(running)} ${one ? "is" : "are"} still running, and ${one ? "ends" : "end"} with the terminal${one ? "" : "s"}.`,
        confirm: "Stop and close",
        danger: true,
      }));
    if (sure) act();
  });
}
