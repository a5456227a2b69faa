// What an agent's calls of the todo tools say, and what came back.
import { isCallOf, TODO_CALLS, type TodoCallKind } from "../../../shared/mcp/office";
import { addedIn, bareNumber, parseRow, type TodoRow } from "../../../shared/todos/line";
import type { ToolRun } from "../../chat/row";

/**
 * Undefined for a tool that is none of the board's; isTodoCall and parseTodoCall both rest on
 * this.
 */
const kindOf = (name: string): TodoCallKind | undefined => TODO_CALLS.find((kind) => isCallOf(`todo_${kind}`, name));

export const isTodoCall = (name: string): boolean => kindOf(name) !== undefined;

interface Found {
  rows: TodoRow[];
}

export type TodoCall =
  | { kind: "add"; title: string; list?: string; notes?: string; needsYou: boolean; id?: string }
  | ({ kind: "list" } & Found)
  | ({ kind: "search"; query: string } & Found)
  | { kind: "get" | "claim"; id: string }
  | { kind: "done"; id: string; note: string; how: string; files: string[] }
  | { kind: "update"; id: string; changes: [label: string, value: string][] };

/**
 * Lines that are no task row, for which parseRow gives nothing, drop out, so an empty answer gives
 * an empty list.
 */
const rowsOf = (answer: string): TodoRow[] => answer.split("\n").flatMap((line) => parseRow(line) ?? []);

export function parseTodoCall(name: string, input: ToolRun["input"], answer = ""): TodoCall | undefined {
  const kind = kindOf(name);
  // The input is whatever the agent sent: a field that is missing or not a string reads as "", so
  // nothing below has to check again.
  const text = (field: string) => (typeof input[field] === "string" ? input[field] : "");
  // For optional fields, where empty should count as not given.
  const given = (field: string) => text(field) || undefined;
  const id = bareNumber(text("id"));
  switch (kind) {
    case undefined:
      return undefined;
    case "add":
      return {
        kind,
        title: text("title"),
        list: given("list"),
        notes: given("notes"),
        needsYou: input.needs_you === true,
        id: addedIn(answer),
      };
    case "list":
      return { kind, rows: rowsOf(answer) };
    case "search":
      return { kind, query: text("query"), rows: rowsOf(answer) };
    case "get":
    case "claim":
      return { kind, id };
    case "done": {
      const files = Array.isArray(input.files) ? input.files : [];
      // A value that is no list gives no files, and entries that are not strings are left out:
      // ["a", 1] becomes ["a"].
      const named = files.filter((file): file is string => typeof file === "string");
      return { kind, id, note: text("note"), how: text("how"), files: named };
    }
    case "update": {
      // Turned into words so that an explicit false gets past the filter below; only a missing or
      // non-boolean value becomes "" and is dropped.
      const needs = typeof input.needs_you === "boolean" ? (input.needs_you ? "yes" : "no") : "";
      const changes: [string, string][] = [
        ["Title", text("title")],
        ["Status", text("status")],
        ["Why", text("blocked_why")],
        ["Needs you", needs],
        ["Notes", text("notes")],
      ];
      // Leaves just the fields with text, in the order above. One set to "" is not listed.
      return { kind, id, changes: changes.filter(([, value]) => value) };
    }
  }
}
