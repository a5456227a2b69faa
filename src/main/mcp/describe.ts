// What starting a server would run, and the sign by which a start says that just this was read.
import { createHash } from "node:crypto";
import { isRecord } from "../../shared/clean";
import type { EntryDescription } from "../../shared/mcp/connection";
import { addressOf, type McpServerEntry, maskEntry } from "./masks";

/** They steer where a program looks for code, or what it loads when it starts. */
const RISKY =
  /^(PATH|NODE_OPTIONS|NODE_PATH|LD_.*|DYLD_.*|PYTHONPATH|PYTHONSTARTUP|PYTHONHOME|RUBYOPT|RUBYLIB|PERL5OPT|PERL5LIB|BASH_ENV|ENV|CLASSPATH|JAVA_TOOL_OPTIONS|_JAVA_OPTIONS|NPM_CONFIG_.*)$/i;

/** The same for the same value, whatever the order of its keys. */
function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(",")}]`;
  if (!isRecord(value)) return JSON.stringify(value) ?? "null";
  const keys = Object.keys(value).sort((a, b) => (a < b ? -1 : 1));
  return `{${keys.map((key) => `${JSON.stringify(key)}:${canonical(value[key])}`).join(",")}}`;
}

export const digestOf = (entry: McpServerEntry, cwd: string | undefined): string =>
  createHash("sha256")
    .update(canonical({ def: entry, cwd: cwd ?? null }))
    .digest("hex");

const named = (map: unknown) =>
  Object.entries(isRecord(map) ? map : {}).map(([name, value]) => ({ name, value: String(value) }));

/** `reveal`: the entry comes with a project, whose values the person has to be able to read. */
export function describeForScreen(entry: McpServerEntry, cwd: string | undefined, reveal: boolean): EntryDescription {
  const shown = reveal ? entry : maskEntry(entry);
  const digest = digestOf(entry, cwd);
  const url = addressOf(shown);
  if (url !== undefined) return { url, args: [], env: [], headers: named(shown.headers), risky: [], digest };
  const { command, args } = shown;
  const env = named(shown.env);
  return {
    ...(typeof command === "string" && { command }),
    args: Array.isArray(args) ? args.map(String) : [],
    env,
    headers: [],
    ...(cwd !== undefined && { cwd }),
    risky: env.map(({ name }) => name).filter((name) => RISKY.test(name)),
    digest,
  };
}
