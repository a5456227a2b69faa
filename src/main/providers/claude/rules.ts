// Permission rules, as the program takes them.
import type { PermissionRules, PrepareInput } from "../provider";
import { recordOf, textOf } from "./json";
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

/**
 * The "ask" and "deny" rules of a package inside the repository: the program starts at the repository's top, and
 * doesn't read the package's settings there.
 */
export async function packageRules({ part, platform }: PrepareInput): Promise<Pick<PermissionRules, "ask" | "deny">> {
  if (!part) return { ask: [], deny: [] };
  const all = (await Promise.all([part.here, part.opened].map(settingsIn))).flat();
  const folder = pathInRule(part.here, platform);
  const rules = (kind: "ask" | "deny") => {
    const listed = all.flatMap(({ permissions }) => recordOf(permissions)[kind]).flatMap((rule) => textOf(rule) ?? []);
    return [...new Set(listed)].map((rule) => fromAbove(rule, folder));
  };
  return { ask: rules("ask"), deny: rules("deny") };
}
