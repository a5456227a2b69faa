// What a server says of itself, cut to what a person reads.
import { entriesOf, isRecord } from "../../shared/clean";
import type { ServerTool } from "../../shared/mcp/connection";

/**
 * The limits keep a server with endless descriptions or parameters from filling the screen. They
 * count characters before the "…", so a cut text is one longer.
 */
const MAX_TEXT = 1_000;
const MAX_PARAMS = 40;
const MAX_TYPE = 60;

/** Without control characters, and with a "…" where it was cut. */
export function serverText(value: unknown, most = MAX_TEXT): string {
  if (typeof value !== "string") return "";
  // Tabs, line feeds and carriage returns stay. Trimming comes before measuring, so spaces at the
  // ends don't cause a cut.
  const text = value.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f\x7f]/g, "").trim();
  return text.length > most ? `${text.slice(0, most)}…` : text;
}

/**
 * Calls itself for the parts of anyOf and for array items: an array of strings gives "string[]",
 * and one without items "any[]".
 */
function typeText(schema: unknown): string {
  if (!isRecord(schema)) return "any";
  const { type, items, anyOf } = schema;
  // Listed values say more than their type, so they come first: "a" and "b" give "a | b".
  if (Array.isArray(schema.enum)) return short(schema.enum);
  if (Array.isArray(anyOf)) return short([...new Set(anyOf.map(typeText))]);
  if (type === "array") return `${typeText(items)}[]`;
  return Array.isArray(type) ? short(type) : serverText(type, MAX_TYPE) || "any";
}

const short = (parts: readonly unknown[]): string => serverText(parts.map(String).join(" | "), MAX_TYPE);

/** Undefined for what is no tool. */
export function serverTool(listed: unknown): ServerTool | undefined {
  if (!isRecord(listed) || typeof listed.name !== "string") return undefined;
  const { inputSchema: schema, annotations } = listed;
  const required: unknown[] = isRecord(schema) && Array.isArray(schema.required) ? schema.required : [];
  // Parameters after the fortieth are left out without a sign.
  const params = entriesOf(isRecord(schema) ? schema.properties : undefined).slice(0, MAX_PARAMS);
  return {
    name: serverText(listed.name, 128),
    description: serverText(listed.description),
    params: params.map(([name, property]) => ({
      name: serverText(name, 80),
      type: typeText(property),
      required: required.includes(name),
    })),
    ...(isRecord(annotations) && annotations.readOnlyHint === true && { readOnly: true as const }),
    ...(isRecord(annotations) && annotations.destructiveHint === true && { destructive: true as const }),
  };
}
