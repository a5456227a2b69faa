// Permission rules, as the program takes them.
import type { PermissionRules, PrepareInput } from "../provider";
import { type Json, numberOf, recordOf, textOf, wordOf } from "./json";
import { settingsIn } from "./settingsFiles";

/** An absolute path in a rule. */
export function pathInRule(path: string, platform: string): string {
  const slashed =
    platform === "win32" ? path.replaceAll("\\", "/").replace(/^(\w):/, (_, drive) => `/${drive.toLowerCase()}`) : path;
  return `/${slashed.replace(/[\\*?[\]()]/g, "\\$&")}`;
}

/** Rules that name files. A star alone stands for the tool itself. */
const OF_FILES = /^(Read|Edit|Write|MultiEdit|NotebookEdit|Glob|Grep|LS)\((?!\/\/|~|\*\)$)(?:\.\/)?(.+)\)$/s;

/** The rule as it reads from above the folder in whose settings it stands. */
function fromAbove(rule: string, folder: string): string {
  const [, tool, path] = rule.match(OF_FILES) ?? [];
  if (!tool || !path) return rule;
  if (path.startsWith("/")) return `${tool}(${folder}${path})`;
  // A name alone is meant at any depth.
  const isName = !path.replace(/\/(?:\*\*)?$/, "").includes("/");
  return `${tool}(${folder}/${isName ? "**/" : ""}${path})`;
}

type Rules = Pick<PermissionRules, "ask" | "deny">;

/** The "ask" and "deny" rules that stand in some settings. */
export function rulesIn(all: readonly Json[]): Rules {
  const rules = (kind: keyof Rules) =>
    all.flatMap(({ permissions }) => recordOf(permissions)[kind]).flatMap((rule) => textOf(rule) ?? []);
  return { ask: rules("ask"), deny: rules("deny") };
}

/**
 * The commands that the person has asked whether a tool may run. Of each only what is known to be understood: the program
 * drops all settings that stand beside a hook that it can't read.
 */
export function guardsIn({ hooks, disableAllHooks }: Json): object[] {
  const { PreToolUse: all } = recordOf(hooks);
  if (disableAllHooks === true || !Array.isArray(all)) return [];
  return all.map(recordOf).flatMap(({ matcher, hooks }) => {
    const asked = (Array.isArray(hooks) ? hooks : []).map(recordOf).flatMap(({ type, command, timeout, if: only }) => {
      const known = { timeout: numberOf(timeout), if: textOf(only) };
      return type === "command" && wordOf(command) ? { type, command, ...known } : [];
    });
    return asked.length > 0 ? { matcher: textOf(matcher), hooks: asked } : [];
  });
}

/** The rules in the settings of some folders, which stand for the agent's own one. */
async function rulesOf(folders: readonly string[], own: string, platform: string): Promise<Rules> {
  const { ask, deny } = rulesIn((await Promise.all(folders.map(settingsIn))).flat());
  const folder = pathInRule(own, platform);
  const above = (rules: string[]) => [...new Set(rules)].map((rule) => fromAbove(rule, folder));
  return { ask: above(ask), deny: above(deny) };
}

/** The rules of the project that the program doesn't read by itself where the agent works. */
export const projectRules = ({ cwd, checkout = cwd, part, platform }: PrepareInput): Promise<Rules[]> =>
  Promise.all([
    // They may not be committed yet, or not have reached the agent's branch.
    rulesOf(checkout === cwd ? [] : [checkout], cwd, platform),
    // It starts at the repository's top, and doesn't read the settings of a package there.
    rulesOf(part ? [part.here, part.opened] : [], part?.here ?? cwd, platform),
  ]);
