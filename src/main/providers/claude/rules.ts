// What the person settled where the program doesn't look, as the program takes it.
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

type Check = (value: unknown) => boolean;
const isText: Check = (value) => wordOf(value) !== undefined;
const areTexts: Check = (value) => Array.isArray(value) && value.every((one) => typeof one === "string");
const isFlag: Check = (value) => typeof value === "boolean";
const each = (is: Check, names: string) => Object.fromEntries(names.split(" ").map((name) => [name, is]));

/** The settings in which others stand. */
const PARTS = new Set(["permissions", "attribution", "sandbox", "network", "filesystem"]);
/**
 * How agents are to work and to write, what was accepted for them, what their sandbox and hooks let out, and whether the
 * program can read it: of a file with a setting that it can't, it takes none.
 */
const WAYS: Record<string, Check> = {
  ...each(isText, "language outputStyle theme editorMode"),
  ...each((value) => typeof value === "string", "commit pr"),
  ...each((value) => value === "disable", "disableBypassPermissionsMode disableAutoMode"),
  ...each(isFlag, "skipDangerousModePermissionPrompt includeCoAuthoredBy sessionUrl enabled failIfUnavailable"),
  ...each(isFlag, "autoAllowBashIfSandboxed allowUnsandboxedCommands strictAllowlist allowLocalBinding"),
  ...each(isFlag, "allowAllUnixSockets enableWeakerNestedSandbox enableWeakerNetworkIsolation"),
  ...each(areTexts, "excludedCommands allowedDomains deniedDomains allowUnixSockets allowMachLookup"),
  ...each(areTexts, "allowRead allowWrite denyRead denyWrite allowedHttpHookUrls httpHookAllowedEnvVars"),
  ...each(Number.isInteger, "httpProxyPort socksProxyPort"),
  cleanupPeriodDays: (value) => Number.isInteger(value) && Number(value) > 0,
  defaultMode: (value) => value === "manual" || MODES.some(({ id }) => id === value),
};

/**
 * The ways that the person settled on their own login, each where none of the settings that hold anyway says otherwise: the
 * account's, then the others. The program adds lists up, so a project's leaves room for the person's, and what is denied
 * anywhere is denied.
 */
export function waysIn(own: Json, all: readonly Json[]): Json {
  const ways = Object.entries(own).flatMap(([key, value]): [string, unknown][] => {
    const within = (one: Json) => recordOf(one[key]);
    const part = PARTS.has(key) && waysIn(within(own), all.map(within));
    if (part) return Object.keys(part).length > 0 ? [[key, part]] : [];
    const asked = key.startsWith("den") ? [] : all.slice(0, Array.isArray(value) ? 1 : undefined);
    return WAYS[key]?.(value) && asked.every((one) => one[key] === undefined) ? [[key, value]] : [];
  });
  return Object.fromEntries(ways);
}

/** What each kind of hook can't do without. */
const NEEDS: Record<string, string> = { command: "command", http: "url", prompt: "prompt", agent: "prompt" };
/** What a hook may have, and whether the program can read it. */
const TAKES: Record<string, Check> = {
  ...each(isText, "type command prompt model if"),
  ...each(areTexts, "args allowedEnvVars"),
  ...each(isFlag, "async asyncRewake"),
  url: (value) => URL.canParse(String(value)),
  headers: (value) => areTexts(Object.values(recordOf(value))),
  timeout: (value) => Number(numberOf(value)) > 0,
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
