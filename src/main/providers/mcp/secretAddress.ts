// Addresses of servers may hold a password, and keys among their parameters. People see those behind a mask.
import { Refusal } from "../../../shared/refusal";

export const MASK = "••••••••";

/**
 * Matches only with a scheme and "://". The user loses its "@" and the query its "?", while scheme
 * and fragment keep their signs.
 */
const ADDRESS = /^([a-z][a-z0-9+.-]*:\/\/)(?:([^@/?#]*)@)?([^/?#]*)([^?#]*)(?:\?([^#]*))?(#.*)?$/is;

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
    // The name is the one sent, only the password is the old one: a name can be edited while its
    // mask stays.
    parts.user = `${cutAt(parts.user, ":")[0]}:${cutAt(kept.user, ":")[1] ?? ""}`;
  }
  // A name may stand there several times, each with a value of its own.
  const left = [...(kept?.params ?? [])];
  parts.params = parts.params?.map((param) => {
    const [name, value] = cutAt(param, "=");
    const at = left.findIndex((other) => cutAt(other, "=")[0] === name);
    // Taken out even if a new value was typed, so that later ones of that name meet their own:
    // with "k=1&k=2" kept, "k=9&k=••••••••" gives "k=9&k=2".
    const [before] = at < 0 ? [] : left.splice(at, 1);
    if (value !== MASK) return param;
    if (before === undefined) throw new Refusal(`Type a value for ${name} in the address: there is none to keep.`);
    // The old parameter goes back whole: a bare "flag", masked as "flag=••••••••", is again
    // without "=".
    return before;
  });
  return joined(parts);
}
