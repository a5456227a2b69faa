import type { IRange } from "monaco-editor/editor/editor.api";
import { baseName } from "../../../shared/paths";
import { type CodeExcerpt, codeContext, lineSpan } from "../../text/sentCode";
import type { CodeAsk } from "./useAskSelection";

/** The lines that hold selected text: where a selection ends before a line's first character, that line is none. */
export function linesOf({ startLineNumber: from, endLineNumber: last, endColumn }: IRange) {
  return { from, to: endColumn === 1 && last > from ? last - 1 : last };
}

export function askAbout(excerpt: CodeExcerpt): CodeAsk {
  const { path, from, to } = excerpt;
  return { text: codeContext(excerpt), label: `${baseName(path)}:${lineSpan(from, to)}`, jump: { path, from, to } };
}
