// What a playbook comes to: the text that an agent begins with, and the line that reminds it.

import { tokens } from "../../shared/library/document";
import type { LibraryText } from "../../shared/library/items";
import type { CompiledPlaybook, PlaybookRule } from "../../shared/library/playbook";
import { TOOL } from "../../shared/mcp/office";
import { reminderOf, requestToDecide, SOME_TIME } from "../providers/rulebook";
import { APP_IDS } from "./builtIn";
import type { Library } from "./store";

/** Longer texts are only pointed at, when the agent can read them by itself. */
const WRITTEN_OUT = 300;
const HOW_TO_READ = `Library: call ${TOOL.library_index} to see what is available for this workspace, and ${TOOL.library_get}(id) to read an item before doing the task it covers.`;

interface Options {
  /** The agent can use the library's tools. */
  canFetch: boolean;
}

/** Looks up what the rules name, and nothing else of the library. */
export const compileFor = async (library: Pick<Library, "some">, rules: readonly PlaybookRule[], options: Options) =>
  compile(rules, await library.some(rules.map(({ id }) => id)), options);

export function compile(
  rules: readonly PlaybookRule[],
  items: ReadonlyMap<string, LibraryText>,
  { canFetch }: Options,
): CompiledPlaybook {
  const live = rules.flatMap((rule) => {
    const item = items.get(rule.id);
    return item && !item.missing && rule.mode !== "off" ? [{ ...rule, item }] : [];
  });
  const always = live.filter(({ mode }) => mode === "always");
  const onDemand = live.filter(({ mode }) => mode === "on-demand");
  const isPointer = ({ item }: { item: LibraryText }) => canFetch && item.tokens.body > WRITTEN_OUT;

  let appTokens = 0;
  /** The person can't shorten what the app says, and is not to be warned of it. */
  const counted = (id: string, line: string) => {
    if (APP_IDS.has(id)) appTokens += tokens(line);
    return line;
  };
  const told = always.map((rule) => {
    const { id, item } = rule;
    const line = isPointer(rule)
      ? `- ${item.name}: read it first with ${TOOL.library_get}('${id}') and follow it for the whole session.`
      : `- ${item.name}: ${item.body.replace(/(?:\r?\n){2,}/g, "\n")}`;
    return counted(id, line);
  });
  const whens = onDemand.map(({ id, when }) => counted(id, `- ${when || SOME_TIME}: ${id}`));
  const pointsAtSome = canFetch && (onDemand.length > 0 || always.some(isPointer));
  const core = [
    told.length > 0 && ["Always follow:", ...told].join("\n"),
    pointsAtSome && [HOW_TO_READ, ...(whens.length > 0 ? ["When it applies:", ...whens] : [])].join("\n"),
  ]
    .filter(Boolean)
    .join("\n\n");

  const firm = live.filter(({ strength }) => strength !== "soft");
  const hard = live.filter(({ strength }) => strength === "hard");
  const decide = hard.length > 0 ? requestToDecide(hard.length === 1 ? hard[0]!.id : undefined) : "";
  const named = firm.map(({ id, mode, when }) => ({ id, when: mode === "always" ? "always" : when || SOME_TIME }));
  const idsOf = (strength: PlaybookRule["strength"]) =>
    onDemand.filter((rule) => rule.strength === strength).map(({ id }) => id);
  return {
    core,
    coreTokens: tokens(core),
    appTokens,
    indexIds: live.map(({ id }) => id),
    skills: live.flatMap(({ item }) => (item.kind === "skill" ? item : [])),
    reminder: named.length > 0 ? reminderOf(named) + (canFetch ? decide : "") : "",
    hardIds: idsOf("hard"),
    mediumIds: idsOf("medium"),
    forcedCheckTokens: tokens(decide),
  };
}
