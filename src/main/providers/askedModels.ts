// Who answers the app's own questions to a model. The care dial says how much that may cost.
import { PROVIDER_IDS, type ProviderId } from "../../shared/providers";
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

const MODELS: Record<ProviderId, Record<Exclude<CareDial, "economy">, string>> = {
  claude: { balanced: "haiku", max: "sonnet" },
  agy: { balanced: "gemini-3.8-flash-low", max: "gemini-3.8-flash-high" },
};

/** The model to ask, or undefined when nothing is asked at that dial. Claude Code knows more models than it `offers`. */
export function askModel(
  program: ProviderId,
  dial: CareDial,
  requested: string | undefined,
  offers: readonly string[],
): string | undefined {
  if (dial === "economy") return undefined;
  if (requested && (program === "claude" || offers.includes(requested))) return requested;
  return MODELS[program][dial];
}

/** The program that answers for an agent: its own if that is ready. */
export function pickAsker(own: string, ready: readonly string[]): string | undefined {
  return [own, ...PROVIDER_IDS].find((program) => ready.includes(program));
}
