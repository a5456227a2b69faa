// Server entries hold people's passwords and keys. A window shows them behind a mask; what comes back as the mask stays as it was.
import { isRecord } from "../../shared/clean";
import { Refusal } from "../../shared/refusal";

export type McpServerEntry = Record<string, unknown>;

export const MASK = "••••••••";

const ADDRESS = /^([a-z][a-z0-9+.-]*:\/\/)(?:([^@/?#]*)@)?([^/?#]*)([^?#]*)(?:\?([^#]*))?(#.*)?$/is;
const MAPS = ["env", "headers"] as const;
/** Programs write a server's address under one of these names. */
const ADDRESSES = ["url", "serverUrl"] as const;

interface Address {
  scheme: string;
  user?: string;
  host: string;
  path: string;
  params?: string[];
  fragment: string;
}

function partsOf(address: string): Address | undefined {
  const found = ADDRESS.exec(address);
  if (!found) return undefined;
  const [, scheme = "", user, host = "", path = "", query, fragment = ""] = found;
  return { scheme, user, host, path, params: query?.split("&"), fragment };
}

const joined = ({ scheme, user, host, path, params, fragment }: Address): string =>
  `${scheme}${user === undefined ? "" : `${user}@`}${host}${path}${params ? `?${params.join("&")}` : ""}${fragment}`;

/** What stands before the first sign, and what after it. */
function cutAt(text: string, sign: string): [before: string, after: string | undefined] {
  const at = text.indexOf(sign);
  return at < 0 ? [text, undefined] : [text.slice(0, at), text.slice(at + 1)];
}

export function maskUrl(address: string): string {
  const parts = partsOf(address);
  if (!parts) return address;
  const [name, password] = cutAt(parts.user ?? "", ":");
  return joined({
    ...parts,
    ...(password !== undefined && { user: `${name}:${MASK}` }),
    params: parts.params?.map((param) => `${cutAt(param, "=")[0]}=${MASK}`),
  });
}

export function unmaskUrl(address: string, old: unknown): string {
  const parts = address.includes(MASK) && partsOf(address);
  if (!parts) return address;
  const kept = typeof old === "string" ? partsOf(old) : undefined;
  if (parts.user?.includes(MASK)) {
    if (kept?.user === undefined) throw new Refusal("Type the password in the address: there is none to keep.");
    parts.user = `${cutAt(parts.user, ":")[0]}:${cutAt(kept.user, ":")[1] ?? ""}`;
  }
  // A name may stand there several times, each with a value of its own.
  const left = [...(kept?.params ?? [])];
  parts.params = parts.params?.map((param) => {
    const [name, value] = cutAt(param, "=");
    const at = left.findIndex((other) => cutAt(other, "=")[0] === name);
    const [before] = at < 0 ? [] : left.splice(at, 1);
    if (value !== MASK) return param;
    if (before === undefined) throw new Refusal(`Type a value for ${name} in the address: there is none to keep.`);
    return before;
  });
  return joined(parts);
}

/** Changes the values of an entry's variables and headers, and its addresses; all else stays. */
function rewritten(
  entry: McpServerEntry,
  value: (map: (typeof MAPS)[number], name: string, text: unknown) => unknown,
  address: (key: (typeof ADDRESSES)[number], text: string) => string,
): McpServerEntry {
  const next = { ...entry };
  for (const map of MAPS) {
    const values = entry[map];
    if (!isRecord(values)) continue;
    next[map] = Object.fromEntries(Object.entries(values).map(([name, text]) => [name, value(map, name, text)]));
  }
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
  );

/** Where a remote server is; undefined for one that is started here. */
export function addressOf(entry: McpServerEntry): string | undefined {
  const address = ADDRESSES.map((key) => entry[key]).find((value) => typeof value === "string");
  return address as string | undefined;
}
