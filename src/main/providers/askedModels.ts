// Who answers the app's own questions to a model. The care dial says how much that may cost.
import { PROVIDER_IDS } from "../../shared/providers";
import type { ModelCost } from "../../shared/workflows/events";
import type { CareDial } from "../../shared/workflows/prefs";

export interface AskReply extends ModelCost {
  text: string;
}

/** What the question cost, without the rest of the answer. */
export const costOf = ({ cost, tokens, model }: ModelCost): ModelCost => ({
  ...(cost !== undefined && { cost }),
  ...(tokens !== undefined && { tokens }),
  ...(model && { model }),
});

const auditModel = (dial: CareDial): "haiku" | "sonnet" | undefined =>
  (({ economy: undefined, balanced: "haiku", max: "sonnet" }) as const)[dial];

/** The model to ask, or undefined when nothing is asked at that dial. `agyModels` are those that agy offers. */
export function askModel(
  program: string,
  dial: CareDial,
  requested: string | undefined,
  agyModels: readonly string[],
): string | undefined {
  if (dial === "economy") return undefined;
  if (program === "claude") return requested || auditModel(dial);
  if (requested && agyModels.includes(requested)) return requested;
  return dial === "max" ? "gemini-3.8-flash-high" : "gemini-3.8-flash-low";
}

/** The program that answers for an agent: its own if that is ready. */
export function pickAsker(own: string, ready: readonly string[]): string | undefined {
  return [own, ...PROVIDER_IDS].find((program) => ready.includes(program));
}
