// Which models and thinking levels fit an agent program; the hire form and the launch follow the same rules.
import { ALL_EFFORTS, type HireOptions } from "./agents";
import type { ModelEntry } from "./providers";

/** What Claude Code offers, and what a program is taken to offer that names no models. */
export const USUAL_MODELS: readonly ModelEntry[] = [
  { value: "", label: "Default model" },
  { value: "opus", label: "Opus" },
  { value: "sonnet", label: "Sonnet" },
  { value: "haiku", label: "Haiku" },
  { value: "fable", label: "Fable" },
];

/** The model's family as people read it: "Opus (High)" is an "opus". */
const family = (shown: string) => shown.replace(/\s*\([^)]*\)\s*$/, "").toLowerCase();

/** The table's entry for a chosen id, else for the name that the program shows, at that level when there is one. */
export function modelOf(
  models: readonly ModelEntry[],
  id?: string,
  shown?: string,
  level?: string,
): ModelEntry | undefined {
  const chosen = id ? models.find((model) => model.value === id) : undefined;
  if (chosen) return chosen;
  const wanted = family(shown ?? "");
  if (!wanted) return undefined;
  const kin = models.filter((model) => model.value && family(model.label) === wanted);
  return (level && kin.find(({ label }) => label.toLowerCase().includes(`(${level.toLowerCase()})`))) || kin[0];
}

/** A table that names no levels at all takes every level for every model. */
export function effortsFor(
  models: readonly ModelEntry[],
  id?: string,
  shown?: string,
  level?: string,
): readonly string[] {
  if (!models.some((model) => model.efforts)) return ALL_EFFORTS;
  return modelOf(models, id, shown, level)?.efforts ?? [];
}

/** Drops the model and the thinking level that the program doesn't have. */
export function fitOptions(models: readonly ModelEntry[], options: HireOptions): HireOptions {
  const { model, effort, ...rest } = options;
  const kept = model && models.some(({ value }) => value === model) ? model : undefined;
  const fits = effort && effortsFor(models, kept).includes(effort);
  return { ...rest, ...(kept && { model: kept }), ...(fits && { effort }) };
}

/** A model's id as people say it: "claude-opus-4-1-20250805" is "Opus 4.1". Other names stay as they are. */
export function modelLabel(model: string): string {
  const [, name, major, minor] = model.match(/^claude-(opus|sonnet|haiku|fable)-(\d+)(?:-(\d{1,2}))?(?=-|$)/) ?? [];
  if (!name) return model;
  return `${name[0]!.toUpperCase()}${name.slice(1)} ${major}${minor ? `.${minor}` : ""}`;
}
