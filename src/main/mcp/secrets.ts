// What of an entry must not appear in anything that is said about it.
import { isRecord } from "../../shared/clean";
import { secretArgs } from "../providers/mcp/secretArgs";
import { addressOf, type McpServerEntry } from "./masks";

const SHORTEST = 6;
const HIDDEN = "•••";

function decoded(text: string): string {
  try {
    return decodeURIComponent(text.replaceAll("+", " "));
  } catch {
    return text;
  }
}

const valuesIn = (map: unknown): string[] =>
  isRecord(map) ? Object.values(map).filter((value): value is string => typeof value === "string") : [];

/** The password and the parameters of an address. */
function secretsIn(address: string): string[] {
  const user = /^[^/]*\/\/([^@/?#]*)@/.exec(address)?.[1] ?? "";
  const query = /\?([^#]*)/.exec(address)?.[1] ?? "";
  return [user.slice(user.indexOf(":") + 1), ...query.split("&").map((param) => param.slice(param.indexOf("=") + 1))];
}

/** The longest first: one may be a part of another. */
export function secretsOf(entry: McpServerEntry): string[] {
  const found = [
    ...valuesIn(entry.env),
    ...valuesIn(entry.headers),
    ...(isRecord(entry.oauth) ? valuesIn({ secret: entry.oauth.clientSecret }) : []),
    ...secretsIn(addressOf(entry) ?? ""),
    ...secretArgs(entry.args).flatMap((value) => (value.includes("://") ? secretsIn(value) : [value])),
  ];
  return longestFirst(found.flatMap((value) => [value, decoded(value)]));
}

export const longestFirst = (values: readonly string[]): string[] =>
  [...new Set(values)].filter(({ length }) => length >= SHORTEST).sort((a, b) => b.length - a.length);

/** Hides them in every text of a value. */
export function hide<T>(value: T, secrets: readonly string[]): T {
  if (typeof value === "string")
    return secrets.reduce<string>((left, each) => left.replaceAll(each, HIDDEN), value) as T;
  if (Array.isArray(value)) return value.map((each) => hide(each, secrets)) as T;
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, each]) => [key, hide(each, secrets)])) as T;
}
