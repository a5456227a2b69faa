import type { ChatMod } from "../../../shared/looks/look";
import { themeProblems } from "../../../shared/looks/theme";
import { checkLayout } from "./checkLayout";
import { checkWidgets } from "./checkWidgets";
import { cleanCss } from "./cleanCss";

/** A look as it was written; `layout` is the list of rules itself. */
export interface RawMod {
  layout?: unknown;
  css?: unknown;
  widgets?: unknown;
}

/** What can be used of a look, and a sentence for whoever wrote it on each thing that can't. */
export function checkMod({ layout: rules = [], css: sheet, widgets: pages }: RawMod): {
  mod: ChatMod;
  problems: string[];
} {
  const { layout, problems } = checkLayout({ rules });
  const cleaned = cleanCss(sheet);
  const theme = themeProblems(cleaned.css);
  const checked = checkWidgets(pages);
  return {
    mod: { layout, css: theme.length > 0 ? "" : cleaned.css, widgets: checked.widgets },
    problems: [...problems, ...cleaned.problems, ...theme, ...checked.problems],
  };
}
