// What the hire form holds, and what of it the hire asks for.
import type { HireOptions, Leftover } from "../../shared/agents";
import { effortsFor, USUAL_MODELS } from "../../shared/models";
import type { Account, Role } from "../../shared/projects";
import { DEFAULT_PROVIDER, isProviderId, type ModelEntry, type ProviderSummary } from "../../shared/providers";
import { instructionsFor } from "../../shared/roles";
import { counted } from "../../shared/words";

/** What a role may choose for the person. */
interface Choices {
  /** Here and below the empty text is the program's default. */
  model: string;
  effort: string;
  mode: string;
  chrome: boolean;
  remote: boolean;
}

export interface Fields extends Choices {
  /** The chosen role's id; empty for none. */
  role: string;
  provider: string;
  name: string;
  /** The one that the role suggested which was chosen last; what differs is the person's own. */
  hint: string;
  /** The person's own choices, which hold again once a role that made others is gone. */
  own: Choices;
  budget: string;
  instructions: string;
  /** Those of the role that was chosen last: what stands behind them is the person's own. */
  brought: string;
  inPlace: boolean;
  /** None until the person picks one. */
  account?: string;
  base: string;
}

export const EFFORTS: readonly { value: string; label: string }[] = [
  { value: "", label: "Default effort" },
  { value: "low", label: "Low" },
  { value: "medium", label: "Medium" },
  { value: "high", label: "High" },
  { value: "xhigh", label: "Extra high" },
  { value: "max", label: "Max" },
];

export const modelsOf = (program?: ProviderSummary): readonly ModelEntry[] =>
  program?.models.length ? program.models : USUAL_MODELS;

export const listed = (program: ProviderSummary | undefined, model: string) =>
  modelsOf(program).some(({ value }) => value === model) ? model : "";

/** A model choice of the settings: a program, "|" and its model, or a bare model of Claude Code. */
export function parsePick(value: string): { provider: string; model: string } {
  const bar = value.indexOf("|");
  if (bar < 1) return { provider: DEFAULT_PROVIDER, model: value };
  const provider = value.slice(0, bar);
  return { provider: isProviderId(provider) ? provider : DEFAULT_PROVIDER, model: value.slice(bar + 1) };
}

/** The fields once the person chose one of those things. */
export const chosen = (fields: Fields, choice: Partial<Choices>): Fields => ({
  ...fields,
  ...choice,
  own: { ...fields.own, ...choice },
});

/**
 * The fields once a role is chosen. How it works in the folder, its budget and its login stay the person's; so does all else
 * that the role says nothing of, and what they wrote.
 */
export function applyRole(
  fields: Fields,
  role: Role | undefined,
  programs: readonly ProviderSummary[],
  roleModels: Readonly<Record<string, string>>,
): Fields {
  if (!role) return { ...fields, role: "" };
  const choice = roleModels[role.title];
  const pick = choice ? parsePick(choice) : undefined;
  const program = programs.find(({ id }) => id === pick?.provider) ?? programs.find(({ id }) => id === fields.provider);
  const { options } = role;
  const { own, name } = fields;
  const hint = role.nameHint ?? "";
  const wanted = options.model || pick?.model || own.model;
  const effort = options.effort ?? own.effort;
  return {
    ...fields,
    role: role.id,
    provider: program?.id ?? fields.provider,
    name: name.trim() && name !== fields.hint ? name : hint,
    hint,
    model: listed(program, wanted),
    effort: effortsFor(modelsOf(program), wanted).includes(effort) ? effort : "",
    mode: options.permissionMode ?? own.mode,
    instructions: instructionsFor(role, fields.instructions, fields.brought),
    brought: options.instructions ?? "",
    chrome: options.chrome ?? own.chrome,
    remote: options.remote ?? own.remote,
  };
}

/** The login the agent runs on; the empty id is the program's own. */
export function chosenAccount(
  picked: string | undefined,
  accounts: readonly Account[],
  defaultAccount: string | undefined,
): string {
  const exists = (id: string) => id === "" || accounts.some((account) => account.id === id);
  if (picked !== undefined && exists(picked)) return picked;
  return defaultAccount && exists(defaultAccount) ? defaultAccount : "";
}

/** A sum as people write it: "$5", "2,50", "1,000". */
const sumOf = (text: string) =>
  Number.parseFloat(
    text
      .replace(/^\s*\$/, "")
      .replace(/(?<=[1-9][\d,]*),(?=\d{3}\b)/g, "")
      .replace(",", "."),
  );

/** What the hire asks for: only what the person chose and the program has. `account` is set when there is a choice. */
export function optionsOf(
  fields: Fields,
  program: ProviderSummary | undefined,
  account: string | undefined,
  role: Role | undefined,
): HireOptions {
  const { model, effort, mode, chrome, remote, inPlace } = fields;
  const can = program?.capabilities;
  const budget = sumOf(fields.budget);
  const instructions = fields.instructions.trim();
  return {
    ...(program && { provider: program.id }),
    ...(model && { model }),
    ...(effort && effortsFor(modelsOf(program), model).includes(effort) && { effort }),
    ...(mode && program?.hireModes.some(({ value }) => value === mode) && { permissionMode: mode }),
    ...(budget > 0 && can?.budget !== false && { budgetUsd: budget }),
    ...(instructions && { instructions }),
    ...(chrome && can?.chrome !== false && { chrome }),
    ...(remote && can?.remote && { remote }),
    ...(inPlace && { inPlace }),
    ...(account !== undefined && { account }),
    ...(role && { role: role.title }),
  };
}

/** The work that would go with what an earlier agent left, in words; empty when there is none. */
export function workIn({ unmerged, dirty, registered }: Leftover): string[] {
  const work: string[] = [];
  if (unmerged > 0) work.push(`${counted(unmerged, "commit")} not merged`);
  if (dirty > 0)
    work.push(
      registered
        ? `${counted(dirty, "file")} with uncommitted changes`
        : `${counted(dirty, "item")} in a folder git does not know`,
    );
  return work;
}

/** Why nobody can carry on from it; empty when one can. */
export function whyNotReused({ hasBranch, hasFolder, registered }: Leftover): string {
  if (!hasBranch) return "There is no branch left to carry on from.";
  return hasFolder && !registered ? "Its folder is not one git knows, so it cannot be used." : "";
}
