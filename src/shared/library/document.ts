// The library's files: "key: value" lines between two lines of "---", then the text.
import { changeHeader, headerLine, readHeader } from "../markdownHeader";
import { baseName } from "../paths";
import type { ItemWords } from "./items";

/** What every budget here counts with: about four characters are a token. */
export const tokens = (text: string): number => Math.ceil(text.length / 4);

/** The name as an id, but uncut: of two long names that begin alike neither is taken for the other. */
const nameId = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-+|-+$/g, "");

/** An id for that name; empty when it has neither letters from a to z nor digits. */
export const slug = (name: string): string => nameId(name).slice(0, 60);

/** What tells a skill from others: its name, or its folder's where the name is written in another script. */
export function skillKey(name: string, dir: string): string {
  const id = nameId(name);
  return /[a-z]/.test(id) ? id : nameId(baseName(dir)) || id;
}

export interface ItemDocument extends ItemWords {
  /** Where an instruction or prompt came from. */
  source?: string;
}

export function parseDoc(text: string): ItemDocument {
  const { fields, body: rest } = readHeader(text);
  const body = rest.trim();
  const firstSentence = () => body.split("\n").find((line) => line.trim() && !line.trim().startsWith("#"));
  return {
    name: fields.get("name") ?? "",
    description: fields.get("description") ?? firstSentence()?.trim() ?? "",
    body,
    source: fields.get("source"),
  };
}

export function renderDoc({ name, description, body, source }: ItemDocument): string {
  const fields = { name, description, ...(source !== undefined && { source }) };
  const header = Object.entries(fields).map(([key, value]) => headerLine(key, value));
  return ["---", ...header, "---", "", body, ""].join("\n");
}

/** The same file with those words in place of its own; all else stays as it was written. */
export function editDoc(text: string, { body, ...header }: Partial<ItemWords>): string {
  const edited = Object.keys(header).length > 0 ? changeHeader(text, header) : text;
  if (body === undefined) return edited;
  const old = readHeader(edited).body;
  const lead = old.slice(0, old.length - old.trimStart().length) || (old === edited ? "" : "\n");
  const words = `${lead}${body.trim()}\n`;
  const ends = text.includes("\r\n") ? words.replace(/\r?\n/g, "\r\n") : words;
  return edited.slice(0, edited.length - old.length) + ends;
}
