import type { editor } from "monaco-editor/editor/editor.api";

/** So many lines from the first in sight are looked for again: one alone may be an empty one. */
const KNOWN = 3;

/** Changes the text while somebody reads it: the lines in sight stay where they are, as long as they are still there. */
export function holdPlace(shown: editor.ICodeEditor, change: () => void): void {
  const model = shown.getModel();
  const top = shown.getVisibleRanges()[0]?.startLineNumber;
  if (!model || !top || shown.getScrollTop() === 0) {
    change();
    return;
  }
  const below = shown.getScrollTop() - shown.getTopForLineNumber(top);
  const linesAt = (line: number) => {
    const lines = [];
    for (let at = line; at < line + KNOWN && at <= model.getLineCount(); at++) lines.push(model.getLineContent(at));
    return lines.join("\n");
  };
  const read = linesAt(top);
  change();
  const count = model.getLineCount();
  for (let away = 0; away < count; away++) {
    const line = [top + away, top - away].find((at) => at >= 1 && at <= count && linesAt(at) === read);
    if (!line) continue;
    shown.setScrollTop(shown.getTopForLineNumber(line) + below);
    return;
  }
}
