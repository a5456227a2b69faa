import { isRecord } from "../../shared/clean";
import type { ChatMod } from "../../shared/looks/look";
import type { RawMod } from "./checks/checkMod";

/** What an agent writes of a look; what it leaves out stays as it is. */
export interface LookEdit {
  /** The whole list of rules. */
  layout?: unknown;
  css?: string;
  addCss?: string;
  widgets?: unknown;
  /** To add, or to put in the place of those with the same id. */
  addWidgets?: unknown;
  removeWidgets?: unknown;
}

/** Why the edit can't be understood. */
export function editProblems({ css, addCss, widgets, addWidgets, removeWidgets }: LookEdit): string[] {
  const problems: string[] = [];
  if (css !== undefined && addCss !== undefined) {
    problems.push("Give css (the whole stylesheet) or addCss (only what to add), not both.");
  }
  if (widgets !== undefined && (addWidgets !== undefined || removeWidgets !== undefined)) {
    problems.push("Give widgets (the whole list) or addWidgets / removeWidgets (only the change), not both.");
  }
  return problems;
}

/** The look that the edit makes of another one, unchecked. */
export const edited = (
  base: ChatMod,
  { layout, css, addCss, widgets, addWidgets, removeWidgets }: LookEdit,
): RawMod => ({
  layout: layout ?? base.layout.rules,
  css: css ?? [base.css, addCss].filter(Boolean).join("\n"),
  widgets: widgets ?? mergeWidgets(base.widgets, listIn(addWidgets), listIn(removeWidgets)),
});

const listIn = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const idOf = (widget: unknown): unknown => (isRecord(widget) ? widget.id : undefined);

function mergeWidgets(base: unknown[], added: unknown[], removed: unknown[]): unknown[] {
  const gone = new Set(removed.map(String));
  const merged = base.filter((widget) => !gone.has(String(idOf(widget))));
  for (const widget of added) {
    const at = merged.findIndex((other) => idOf(other) === idOf(widget));
    if (at < 0 || typeof idOf(widget) !== "string") merged.push(widget);
    else merged[at] = widget;
  }
  return merged;
}
