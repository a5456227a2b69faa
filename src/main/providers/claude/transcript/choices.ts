import { ALL_EFFORTS, type HireOptions } from "../../../../shared/agents";
import type { ChatItem } from "../../../../shared/chat";
import { USUAL_MODELS } from "../../../../shared/models";

/** One of the families with its version; any other name stands for itself. */
const MODEL = /^Set model to `(\w+) [\d.]+`/;
const EFFORT = /^Set effort level to (\w+)|^Effort level set to (\w+)|^Set model to .* with `(\w+)` effort\b/;

/** As the program confirms it: it may have been chosen in a menu, and "/model opus" may be refused. */
export function chosenIn(items: readonly ChatItem[]): Pick<HireOptions, "model" | "effort"> {
  const chosen: Pick<HireOptions, "model" | "effort"> = {};
  for (const item of items) {
    if (item.kind !== "note" || item.event !== "command") continue;
    if (item.text.startsWith("Set model to ")) {
      const name = MODEL.exec(item.text)?.[1]?.toLowerCase();
      chosen.model = USUAL_MODELS.find(({ value }) => value === name)?.value;
    }
    const effort = EFFORT.exec(item.text)?.slice(1).find(Boolean);
    if (effort) chosen.effort = ALL_EFFORTS.find((level) => level === effort);
  }
  return chosen;
}
