/*
 * Cuts one version's notes out of a changelog's text, from below its heading to the next heading
 * or link definition.
 */
import type { AppInfo } from "../../shared/providers";

const HEADING = /^## \[([^\]]+)\](?:\s*-\s*(\S+))?\s*$/;
const LINK_DEFINITION = /^\[[^\]]+\]:\s/;

/** What a changelog says about one version; nothing about one that isn't released. */
export function changelogSection(text: string, version: string): AppInfo["notes"] {
  const wanted = version.replace(/^v/, "");
  if (wanted.toLowerCase() === "unreleased") return undefined;
  const lines = text.split(/\r?\n/);
  // The whole name must match: "1.2" doesn't find 1.2.0.
  const start = lines.findIndex((line) => HEADING.exec(line)?.[1] === wanted);
  if (start < 0) return undefined;
  const date = HEADING.exec(lines[start]!)?.[2];
  const rest = lines.slice(start + 1);
  const end = rest.findIndex((line) => HEADING.test(line) || LINK_DEFINITION.test(line));
  // With nothing behind it that ends the section, `end` is -1 and the notes run to the last line.
  const body = (end < 0 ? rest : rest.slice(0, end)).join("\n").trim();
  return body ? { version: wanted, ...(date && { date }), body } : undefined;
}
