// Where a look's layout puts the rows of a chat.
import type { Layout, LayoutRule } from "../../../shared/looks/look";
import { seeker } from "./matchWords";

/** What a rule can see of a row. */
export interface RowDescription {
  kind: string;
  tools: readonly string[];
  text: string;
  /** It reports a failure. */
  bad: boolean;
}

/** Stands in the chat in place of the rows it holds. */
export interface Pack<Row> {
  kind: "pack";
  id: string;
  place: "badge" | "footer";
  /** It starts open. */
  open: boolean;
  label: string;
  icon: string;
  items: readonly Row[];
}

const NOUN: Record<string, string> = {
  tool: "tool calls",
  thinking: "thoughts",
  hook: "hooks",
  event: "events",
  assistant: "replies",
  note: "notes",
};
const ICON: Record<string, string> = { tool: "⚙", thinking: "…", hook: "⚑", event: "◉", assistant: "¶", note: "•" };

/** The words and the icon of a rule's chip. */
export function look({ match, label, group, icon }: LayoutRule): { label: string; icon: string } {
  const only = match.kind?.length === 1 ? match.kind[0]! : undefined;
  return {
    label: label ?? group ?? (only ? (NOUN[only] ?? `${only}s`) : "items"),
    icon: icon ?? ICON[only ?? ""] ?? "•",
  };
}

/** A tool's whole name, in any case; "*" stands for any run of characters. */
function glob(pattern: string): (name: string) => boolean {
  const [first = "", ...rest] = pattern.toLowerCase().split("*");
  const last = rest.pop();
  return (given) => {
    const name = given.toLowerCase();
    if (last === undefined) return name === first;
    if (!name.startsWith(first)) return false;
    let at = first.length;
    for (const part of rest) {
      const found = name.indexOf(part, at);
      if (found < 0) return false;
      at = found + part.length;
    }
    return name.length - last.length >= at && name.endsWith(last);
  };
}

/** Whether a row is meant: all that the match names must fit. */
export function matcher({ kind, tool, text, tone }: LayoutRule["match"]): (row: RowDescription) => boolean {
  const tools = tool?.map(glob);
  const isSaid = text === undefined ? undefined : seeker(text);
  return (row) =>
    (!kind || kind.includes(row.kind)) &&
    (!tone || row.bad) &&
    (!tools || row.tools.some((name) => tools.some((fits) => fits(name)))) &&
    (!isSaid || isSaid(row.text));
}

type Rule = { accepts(row: RowDescription): boolean; place: LayoutRule["place"]; key: string; chip: Chip };
type Chip = Pick<Pack<unknown>, "open" | "label" | "icon">;

interface Row {
  id: string;
  kind: string;
}

/** Returns what arranges rows by a layout. Each row is judged once, for as long as it stays the same object. */
export function arranger<R extends Row>(layout: Layout, describe: (row: R) => RowDescription) {
  const rules = layout.rules.map(
    (rule, i): Rule => ({
      accepts: matcher(rule.match),
      place: rule.place,
      key: rule.group ?? `rule${i}`,
      chip: { open: rule.open === true, ...look(rule) },
    }),
  );
  const judged = new WeakMap<R, Rule | null>();
  const ruleFor = (row: R): Rule | null => {
    let rule = judged.get(row);
    if (rule === undefined) {
      const description = describe(row);
      rule = rules.find(({ accepts }) => accepts(description)) ?? null;
      judged.set(row, rule);
    }
    return rule;
  };

  /** `shown` is the id of a row that stays in sight whatever the rules say. */
  return (rows: readonly R[], shown?: string): readonly (R | Pack<R>)[] => {
    if (!rules.length) return rows;
    const out: (R | Pack<R>)[] = [];
    let footers = new Map<string, Pack<R> & { items: R[] }>();
    let run: { key: string; items: R[] } | undefined;
    const endTurn = () => {
      for (const pack of footers.values()) out.push(pack);
      footers = new Map();
      run = undefined;
    };
    for (const row of rows) {
      if (row.kind === "user") {
        endTurn();
        out.push(row);
        continue;
      }
      const rule = row.id === shown ? null : ruleFor(row);
      if (!rule || rule.place === "stream") {
        out.push(row);
        run = undefined;
      } else if (rule.place !== "hidden") {
        const { place, key, chip } = rule;
        const open = place === "footer" ? footers.get(key) : run?.key === key ? run : undefined;
        if (open) {
          open.items.push(row);
          continue;
        }
        const pack = { kind: "pack" as const, id: `pack:${key}:${row.id}`, place, ...chip, items: [row] };
        if (place === "footer") footers.set(key, pack);
        else {
          out.push(pack);
          run = { key, items: pack.items };
        }
      }
    }
    endTurn();
    return out;
  };
}
