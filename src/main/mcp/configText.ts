// One entry changed in the text of another program's file; all else in it stays.
import { isRecord, parseJson } from "../../shared/clean";
import { type McpServerRow, needsConfirm } from "../../shared/mcp/servers";
import { Refusal } from "../../shared/refusal";
import type { McpServerEntry } from "./masks";

/** Which list of a file is meant: its own, or the one that it keeps for a project. */
export type ListPlace = { kind: "global" | "file" } | { kind: "project"; project: string };

export function placeIn(row: McpServerRow): ListPlace {
  if (row.where === "global") return { kind: "global" };
  return row.where === "project" && !needsConfirm(row)
    ? { kind: "project", project: row.project ?? "" }
    : { kind: "file" };
}

const NAME = /^[\w.-]{1,64}$/;
const RESERVED = ["__proto__", "constructor", "prototype"];

function checkName(name: string | undefined): void {
  if (name === undefined || (NAME.test(name) && !RESERVED.includes(name))) return;
  throw new Refusal(`"${name}" is not a name: use letters, digits, dots, dashes and underscores, up to 64.`);
}

/** The record under a key; `create` puts an empty one there when there is none. */
function recordIn(holder: Record<string, unknown>, key: string, create: boolean): Record<string, unknown> | undefined {
  const found = Object.hasOwn(holder, key) ? holder[key] : undefined;
  if (isRecord(found)) return found;
  if (!create) return undefined;
  const made: Record<string, unknown> = {};
  holder[key] = made;
  return made;
}

/** The list of servers at that place of a parsed file. */
function listOf(root: Record<string, unknown>, place: ListPlace, create = false) {
  if (place.kind !== "project") return recordIn(root, "mcpServers", create);
  const projects = recordIn(root, "projects", create);
  const project = projects && recordIn(projects, place.project, create);
  return project && recordIn(project, "mcpServers", create);
}

/** Adds an entry (no old name), changes or renames it, or removes it (no entry). */
export interface EntryEdit {
  place: ListPlace;
  oldName?: string;
  newName?: string;
  entry?: McpServerEntry;
}

/** The whole new text of a file; `text` is undefined where there is none yet. Either all edits are made or none. */
export function editFile(text: string | undefined, edits: readonly EntryEdit[]): string {
  const root = text === undefined ? {} : rootOf(text);
  if (!root) throw new Refusal("This file is not valid JSON, so nothing was written to it.");
  for (const edit of edits) apply(root, edit);
  const indent = /^\{\r?\n( +)"/.exec(text ?? "")?.[1]?.length ?? 2;
  return `${JSON.stringify(root, null, indent)}\n`;
}

function apply(root: Record<string, unknown>, { place, oldName, newName, entry }: EntryEdit): void {
  checkName(oldName);
  checkName(newName);
  const list = listOf(root, place, entry !== undefined);
  if (!entry) {
    if (list && oldName !== undefined) delete list[oldName];
    return;
  }
  if (!list || newName === undefined) throw new Refusal("Nothing to write.");
  if (newName !== oldName && Object.hasOwn(list, newName)) throw new Refusal(`"${newName}" is already in this list.`);
  if (oldName !== undefined) delete list[oldName];
  list[newName] = entry;
}

function rootOf(text: string): Record<string, unknown> | undefined {
  const root = parseJson(text);
  return isRecord(root) ? root : undefined;
}

/** The entry as the file holds it, with every value. */
export function entryIn(text: string | null | undefined, row: McpServerRow): McpServerEntry | undefined {
  const root = rootOf(text ?? "");
  const list = root && listOf(root, placeIn(row));
  const entry = list && Object.hasOwn(list, row.name) ? list[row.name] : undefined;
  return isRecord(entry) ? entry : undefined;
}

/** The file's text without the program's own "disabled" on that entry; undefined when nothing would change. */
export function enableEntry(text: string | undefined, row: McpServerRow): string | undefined {
  const entry = entryIn(text, row);
  if (entry?.disabled !== true) return undefined;
  const { disabled: _off, ...rest } = entry;
  return editFile(text, [{ place: placeIn(row), oldName: row.name, newName: row.name, entry: rest }]);
}
