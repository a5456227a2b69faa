// What the person settled where the program doesn't look, as the program takes it.
import { isRecord } from "../../../shared/clean";
import { MODES } from "../../../shared/modes";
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

/** Rules of a form that the program knows, and those among them that it refuses all the same. */
const FORM = /^(?:mcp__[^()]+|mcp__[^()]+__[^()]+\([^:()]+:.+\)|(?!\p{Ll})[^()]+(?:\(.*[^\\]\))?)$/su;
const REFUSED =
  /^(?:Bash\(:\*\)|(?:Read|Edit|Write|Glob|Notebook\w+)\(.*:\*|WebFetch\((?!\*\)|domain:(?!.*:\/\/))|WebSearch\((?!\*\)).*[*?])/s;

/** The "ask" and "deny" rules that stand in some settings. Each start would ask about one that the program can't read. */
export function rulesIn(all: readonly Json[]): Rules {
  const rules = (kind: keyof Rules) =>
    all
      .flatMap(({ permissions }) => recordOf(permissions)[kind])
      .flatMap((rule) => textOf(rule) ?? [])
      .filter((rule) => FORM.test(rule) && !REFUSED.test(rule));
  return { ask: rules("ask"), deny: rules("deny") };
}

const isText = (value: unknown) => wordOf(value) !== undefined;
const areTexts = (value: unknown) => Array.isArray(value) && value.every((one) => typeof one === "string");

const isFlag = (value: unknown) => typeof value === "boolean";
const isPlain = (value: unknown): boolean =>
  typeof value !== "object" || areTexts(value) || (isRecord(value) && Object.values(value).every(isPlain));

/** How agents are to work and to write, what was accepted for them, and whether the program can read it. */
const WAYS: Record<string, (value: unknown) => boolean> = {
  ...{ language: isText, outputStyle: isText, editorMode: isText, theme: isText },
  ...{ skipDangerousModePermissionPrompt: isFlag, includeCoAuthoredBy: isFlag, attribution: isPlain, sandbox: isPlain },
  cleanupPeriodDays: (value) => Number(numberOf(value)) > 0,
  defaultMode: (value) => value === "manual" || MODES.some(({ id }) => id === value),
};

/** The ways that the person settled on their own login, where none of the settings that hold anyway says otherwise. */
export function waysIn(own: Json, all: readonly Json[]): Json {
  const flat = (one: Json): Json => ({ ...one, defaultMode: recordOf(one.permissions).defaultMode });
  const isOpen = (key: string) => all.every((one) => flat(one)[key] === undefined);
  return Object.fromEntries(Object.entries(flat(own)).filter(([key, value]) => WAYS[key]?.(value) && isOpen(key)));
}

/** What each kind of hook can't do without. */
const NEEDS: Record<string, string> = { command: "command", http: "url", prompt: "prompt", agent: "prompt" };
/** What a hook may have, and whether the program can read it. */
const TAKES: Record<string, (value: unknown) => boolean> = {
  ...{ type: isText, command: isText, prompt: isText, if: isText },
  ...{ args: areTexts, allowedEnvVars: areTexts },
  url: (value) => URL.canParse(String(value)),
  headers: (value) => areTexts(Object.values(recordOf(value))),
  timeout: (value) => Number(numberOf(value)) > 0,
  async: isFlag,
};

/**
 * The person's hooks for an event. Of each only what is known to be understood: the program drops all settings that stand
 * beside a hook that it can't read.
 */
export function hooksIn({ hooks, disableAllHooks }: Json, event: string): object[] {
  const { [event]: all } = recordOf(hooks);
  if (disableAllHooks === true || !Array.isArray(all)) return [];
  return all.map(recordOf).flatMap(({ matcher, hooks }) => {
    const asked = (Array.isArray(hooks) ? hooks : [])
      .map((hook) => Object.fromEntries(Object.entries(recordOf(hook)).filter(([key, value]) => TAKES[key]?.(value))))
      .filter((hook) => NEEDS[String(hook.type)]! in hook);
    return asked.length > 0 ? { matcher: textOf(matcher), hooks: asked } : [];
  });
}

/**
 * The project's rules that the program doesn't read by itself where the agent works: what the person has there may not be
 * committed yet, and it starts above a package.
 */
export const projectRules = ({ places = [], platform }: PrepareInput): Promise<Rules[]> =>
  Promise.all(
    places.map(async ({ here, opened }) => {
      const { ask, deny } = rulesIn((await Promise.all([here, opened].map(settingsIn))).flat());
      const folder = pathInRule(here, platform);
      const above = (rules: string[]) => [...new Set(rules)].map((rule) => fromAbove(rule, folder));
      return { ask: above(ask), deny: above(deny) };
    }),
  );
