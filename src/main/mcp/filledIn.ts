// Entries may name variables of the environment, as Claude Code reads them: "${NAME}", or "${NAME:-what else}".
import { isRecord } from "../../shared/clean";
import type { Environment } from "../providers/provider";
import type { McpServerEntry } from "./masks";

const NAMED = /\$\{([A-Za-z_][A-Za-z0-9_]*)(?::-([^}]*))?\}/g;

/** The entry as it starts, and the values that came from the environment. */
export function filledIn(entry: McpServerEntry, environment: Environment) {
  const filled: string[] = [];
  const fill = (value: unknown): unknown => {
    if (typeof value === "string") {
      return value.replace(NAMED, (named, name: string, other?: string) => {
        const found = environment[name];
        if (found !== undefined) filled.push(found);
        return found ?? other ?? named;
      });
    }
    if (Array.isArray(value)) return value.map(fill);
    if (!isRecord(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([key, each]) => [key, fill(each)]));
  };
  const filledKeys = ["command", "args", "env", "url", "serverUrl", "headers"];
  const whole = Object.entries(entry).map(([key, value]) => [key, filledKeys.includes(key) ? fill(value) : value]);
  return { entry: Object.fromEntries(whole) as McpServerEntry, filled };
}
