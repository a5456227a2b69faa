// Server entries hold people's passwords and keys. A window shows them behind a mask; what comes back as the mask stays as it was.
import { isRecord } from "../../shared/clean";
import { Refusal } from "../../shared/refusal";
import { MASK, maskUrl, unmaskUrl } from "../providers/mcp/secretAddress";
import { maskArgs, unmaskArgs } from "../providers/mcp/secretArgs";

export type McpServerEntry = Record<string, unknown>;

const MAPS = ["env", "headers", "oauth"] as const;
/** Of what a program needs to sign in at a server, only that is secret. */
const SIGN_IN_SECRET = "clientSecret";
/** Programs write a server's address under one of these names. */
const ADDRESSES = ["url", "serverUrl"] as const;

/** Changes the values of an entry's variables and headers, its arguments and addresses; all else stays. */
function rewritten(
  entry: McpServerEntry,
  value: (map: (typeof MAPS)[number], name: string, text: unknown) => unknown,
  address: (key: (typeof ADDRESSES)[number], text: string) => string,
  args: (args: unknown[]) => unknown[],
): McpServerEntry {
  const next = { ...entry };
  for (const map of MAPS) {
    const values = entry[map];
    if (!isRecord(values)) continue;
    const isSecret = (name: string) => map !== "oauth" || name === SIGN_IN_SECRET;
    next[map] = Object.fromEntries(
      Object.entries(values).map(([name, text]) => [name, isSecret(name) ? value(map, name, text) : text]),
    );
  }
  if (Array.isArray(entry.args)) next.args = args(entry.args);
  for (const key of ADDRESSES) {
    const text = entry[key];
    if (typeof text === "string") next[key] = address(key, text);
  }
  return next;
}

/** As a window may see it. */
export const maskEntry = (entry: McpServerEntry): McpServerEntry =>
  rewritten(
    entry,
    () => MASK,
    (_, text) => maskUrl(text),
    maskArgs,
  );

/** What to write for what came back, given what the file has. */
export const unmaskEntry = (sent: McpServerEntry, old: McpServerEntry | undefined): McpServerEntry =>
  rewritten(
    sent,
    (map, name, text) => {
      if (text !== MASK) return text;
      const values = old?.[map];
      const kept = isRecord(values) && Object.hasOwn(values, name) ? values[name] : undefined;
      if (typeof kept !== "string") throw new Refusal(`Type a value for ${name}: there is none to keep.`);
      return kept;
    },
    (key, text) => unmaskUrl(text, old?.[key]),
    (args) => unmaskArgs(args, old?.args),
  );

/** Where a remote server is; undefined for one that is started here. */
export function addressOf(entry: McpServerEntry): string | undefined {
  const address = ADDRESSES.map((key) => entry[key]).find((value) => typeof value === "string");
  return address as string | undefined;
}
