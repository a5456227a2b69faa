// A server's entry as the person types it.
import { isRecord } from "../../shared/clean";
import { Refusal } from "../../shared/refusal";
import { addressOf, type McpServerEntry } from "./masks";

const MAX_TEXT = 100_000;

/** Checks an entry's JSON text. */
export function prepareEntry(text: string): McpServerEntry {
  if (text.length > MAX_TEXT) throw new Refusal("That entry is too large to be a server entry (over 100 KB).");
  let entry: unknown;
  try {
    entry = JSON.parse(text);
  } catch (error) {
    throw new Refusal(`That is not valid JSON: ${(error as Error).message}`);
  }
  if (!isRecord(entry)) throw new Refusal("An entry is a JSON object, between { and }.");
  const { type, command, args } = entry;
  if (type !== undefined && type !== "stdio" && type !== "http" && type !== "sse") {
    throw new Refusal("type is stdio, http or sse.");
  }
  if (entry.url !== undefined || addressOf(entry) !== undefined) {
    if (command !== undefined) throw new Refusal("An entry has a command or a url, not both.");
    checkAddress(addressOf(entry));
  } else if (command === undefined && Object.entries(entry).some(isAround)) {
    throw new Refusal(
      "Only the inner part is wanted here: what stands behind the server's name, from its { to its }. The name has a field of its own.",
    );
  } else if (typeof command !== "string" || !command.trim() || command.trim().startsWith("-")) {
    throw new Refusal("An entry needs a command (what starts the server) or a url.");
  }
  if (args !== undefined && !(Array.isArray(args) && args.every((each) => typeof each === "string"))) {
    throw new Refusal("args is a list of text.");
  }
  for (const key of ["env", "headers"]) {
    const values = entry[key];
    if (
      values !== undefined &&
      !(isRecord(values) && Object.values(values).every((each) => typeof each === "string"))
    ) {
      throw new Refusal(`${key} is names with text values.`);
    }
  }
  return entry;
}

/** Programs print an entry with its name, and often with the whole list, around it. */
const isAround = ([key, value]: [string, unknown]): boolean =>
  isRecord(value) && (key === "mcpServers" || value.command !== undefined || addressOf(value) !== undefined);

function checkAddress(address: string | undefined): void {
  const parsed = address !== undefined && URL.canParse(address) && new URL(address);
  if (!parsed) throw new Refusal("url is not an address.");
  if (!/^https?:$/.test(parsed.protocol)) throw new Refusal("url must start with http:// or https://.");
}
