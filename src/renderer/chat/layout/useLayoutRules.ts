import { useMemo, useState } from "react";
import type { Layout } from "../../../shared/looks/look";
import { rowKeeper } from "../keepRows";
import { foldRows } from "../parts";
import type { ChatRow, NoteRow, ShownRow } from "../row";
import { arranger, type RowDescription } from "./arrange";

const isBad = ({ tone, event }: NoteRow) => tone === "bad" || event === "failed";

const say = (kind: string, text: string): RowDescription => ({ kind, tools: [], text, bad: false });

/** What a look's rules can see of a row. */
function describeRow(row: ChatRow): RowDescription {
  switch (row.kind) {
    case "tool": {
      const { name, input, result } = row.run;
      return {
        kind: "tool",
        tools: [name],
        // Only some rules read it, and a call may hold a whole file.
        get text() {
          return `${name} ${JSON.stringify(input).slice(0, 400)} ${result?.text.slice(0, 200) ?? ""}`;
        },
        bad: result?.isError ?? false,
      };
    }
    case "events":
      return { ...say("event", row.chips.map(({ text }) => text).join(" ")), bad: row.chips.some(isBad) };
    case "note": {
      const kind = row.hook ? "hook" : row.event ? "event" : "note";
      return { ...say(kind, `${row.text} ${row.detail ?? ""}`), bad: isBad(row) };
    }
    case "delegation": {
      const text = row.calls.map(({ subagentType, description }) => `${subagentType} ${description}`).join(" ");
      return { ...say("delegation", text), tools: ["Task"] };
    }
    case "handoff-out":
      return say("handoff", row.text);
    case "shell":
      return say("shell", row.command);
    case "command":
      return say("command", `${row.name} ${row.args}`);
    case "report":
      return say("report", row.body);
    case "assistant":
    case "user":
      return say(row.kind, row.text);
    default:
      return say(row.kind, "");
  }
}

/** The chat's own groups never cross the edge of a chip. */
function group(arranged: ReturnType<ReturnType<typeof arranger<ChatRow>>>): ShownRow[] {
  const out: ShownRow[] = [];
  let stretch: ChatRow[] = [];
  const close = () => {
    out.push(...foldRows(stretch));
    stretch = [];
  };
  for (const row of arranged) {
    if (row.kind !== "pack") stretch.push(row);
    else {
      close();
      out.push({ ...row, count: row.items.length, items: foldRows(row.items) });
    }
  }
  close();
  return out;
}

/**
 * The rows as the look on screen arranges them. `rows` are the same ones grouped as the chat does it by itself, and
 * `led` is the row that the person was led to.
 */
export function useLayoutRules(
  found: readonly ChatRow[],
  rows: readonly ChatRow[],
  layout: Layout | undefined,
  led: string,
): readonly ShownRow[] {
  const [keepers] = useState(() => ({ found: rowKeeper(), shown: rowKeeper<ShownRow>() }));
  const arrange = useMemo(() => (layout?.rules.length ? arranger(layout, describeRow) : undefined), [layout]);
  return useMemo(
    () => (arrange ? keepers.shown(group(arrange(keepers.found(found), led))) : rows),
    [arrange, keepers, found, rows, led],
  );
}
