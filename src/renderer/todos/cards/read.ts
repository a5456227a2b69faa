// What an agent's calls of the todo tools say, and what came back.
import type { TodoStatus } from "../../../shared/todos/board";
import type { ToolRun } from "../../chat/row";

const NAME = /^(?:.*__)?todo_(add|list|search|get|claim|done|update)$/s;

export const isTodoCall = (name: string): boolean => NAME.test(name);

/** A task as the tools write it, on a line of its own. */
export interface TodoRow {
  id: string;
  list: string;
  title: string;
  status: TodoStatus;
  needsYou: boolean;
  /** Who works on it. */
  on?: string;
  /** Who made it. */
  by: string;
}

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

// The title ends at the last dash that a status follows: it may have dashes of its own, and so may the reason behind it.
const ROW = /^todo#(\d+) \[(.*?)\] (.*) — (open|doing|blocked|done)(?=,|$)(.*)$/;
const AGO = /^(.*?) (?:just now|\d+ (?:min|h|days) ago)/;

export function parseRow(line: string): TodoRow | undefined {
  const [, body = line, made = ""] = /^(.*); created by (.*)$/.exec(line) ?? [];
  const [, id, list, title, status, flags = ""] = ROW.exec(body) ?? [];
  if (id === undefined) return undefined;
  const on = /, ([^,]*?)(?: \([^)]*\))? is on it/.exec(flags)?.[1];
  return {
    id,
    list: list!,
    title: title!,
    status: status as TodoStatus,
    needsYou: flags.includes(", needs you"),
    ...(on && { on }),
    by: AGO.exec(made)?.[1] ?? "",
  };
}

const rowsOf = (answer: string): TodoRow[] => answer.split("\n").flatMap((line) => parseRow(line) ?? []);

export function parseTodoCall(name: string, input: ToolRun["input"], answer = ""): TodoCall | undefined {
  const kind = NAME.exec(name)?.[1] as TodoCall["kind"] | undefined;
  const text = (field: string) => (typeof input[field] === "string" ? input[field] : "");
  const given = (field: string) => text(field) || undefined;
  const id = text("id");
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
        id: /todo#(\d+)/.exec(answer)?.[1],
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
      const named = files.filter((file): file is string => typeof file === "string");
      return { kind, id, note: text("note"), how: text("how"), files: named };
    }
    case "update": {
      const needs = typeof input.needs_you === "boolean" ? (input.needs_you ? "yes" : "no") : "";
      const changes: [string, string][] = [
        ["Title", text("title")],
        ["Status", text("status")],
        ["Why", text("blocked_why")],
        ["Needs you", needs],
        ["Notes", text("notes")],
      ];
      return { kind, id, changes: changes.filter(([, value]) => value) };
    }
  }
}
