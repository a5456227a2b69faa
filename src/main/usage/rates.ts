// What a model's tokens cost, for programs that don't tell their price.
import { entriesOf, isRecord } from "../../shared/clean";

/** Dollars for a million tokens. */
interface Rate {
  input: number;
  output: number;
}

/** By words of the model's name: "claude-opus" is every model whose name holds both. */
type Rates = Readonly<Record<string, Rate>>;

const BUILT_IN: Rates = {
  "claude-opus": { input: 5, output: 25 },
  "claude-sonnet": { input: 3, output: 15 },
  "claude-haiku": { input: 1, output: 5 },
  "gemini-pro": { input: 2, output: 12 },
  "gemini-flash": { input: 0.5, output: 3 },
  "gpt-oss": { input: 0.15, output: 0.6 },
};

/** The person's own price list over the built-in one. */
export function cleanRates(json: unknown): Rates {
  const isPrice = (value: unknown) => typeof value === "number" && value >= 0 && Number.isFinite(value);
  const own = entriesOf(json).filter(
    (entry): entry is [string, Record<string, unknown> & Rate] =>
      isRecord(entry[1]) && isPrice(entry[1].input) && isPrice(entry[1].output),
  );
  return { ...BUILT_IN, ...Object.fromEntries(own.map(([model, { input, output }]) => [model, { input, output }])) };
}

const wordsOf = (name: string) =>
  name
    .toLowerCase()
    .split(/[^a-z0-9.]+/)
    .filter(Boolean);

/** Dollars for the tokens, or null for a model without a price. The entry that names the model most closely counts. */
export function estimateUsd(model: string, input: number, output: number, rates: Rates): number | null {
  const words = new Set(wordsOf(model));
  let best: { rate: Rate; words: number } | undefined;
  for (const [name, rate] of Object.entries(rates)) {
    const named = wordsOf(name);
    const fits = named.length > 0 && named.every((word) => words.has(word));
    if (fits && named.length > (best?.words ?? 0)) best = { rate, words: named.length };
  }
  return best ? (input * best.rate.input + output * best.rate.output) / 1_000_000 : null;
}
