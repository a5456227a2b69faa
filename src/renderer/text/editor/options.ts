// How every editor and diff of the page looks and folds. Nothing here loads the editor itself: see load.ts.
import type { editor } from "monaco-editor/editor/editor.api";

export const THEME = "quillmoor";

/** What differs from the editor's own dark colours. */
export const colours = {
  "editor.background": "#0c0b12",
  "editor.lineHighlightBackground": "#1a1726",
  "editorGutter.background": "#0c0b12",
  "editor.selectionBackground": "#f2c23055",
  "diffEditor.insertedTextBackground": "#5f9e5f33",
  "diffEditor.removedTextBackground": "#d83a3a33",
  "diffEditor.insertedLineBackground": "#5f9e5f1f",
  "diffEditor.removedLineBackground": "#d83a3a1f",
};

const FONT = '"JetBrains Mono Variable"';
/** The font as CSS names it in a size, to be loaded before an editor measures it. */
export const CODE_FONT = `12px ${FONT}`;

/** Every editor and diff starts from these; a view lays its own over them. */
export const editorOptions = {
  theme: THEME,
  automaticLayout: true,
  minimap: { enabled: false },
  fontFamily: `${FONT}, Menlo, Consolas, "DejaVu Sans Mono", monospace`,
  fontSize: 12,
  scrollBeyondLastLine: false,
} as const satisfies editor.IStandaloneEditorConstructionOptions;

/** How a diff shows the code that did not change. */
export interface FoldChoice {
  fold: boolean;
  /** Unchanged lines that stay around each change. */
  context: number;
}

export const CONTEXTS: readonly number[] = [3, 5, 10];
const DEFAULT_FOLD: FoldChoice = { fold: true, context: 3 };
export const FOLD_KEY = "qm.changes.fold";
export const CONTEXT_KEY = "qm.changes.context";

/** The choice as the page's memory holds it; `read` gives the text kept under a key. */
export function readFold(read: (key: string) => string | null | undefined): FoldChoice {
  try {
    const context = Number(read(CONTEXT_KEY));
    return {
      fold: read(FOLD_KEY) !== "show",
      context: CONTEXTS.includes(context) ? context : DEFAULT_FOLD.context,
    };
  } catch {
    return DEFAULT_FOLD;
  }
}

export function foldOptions({ fold, context }: FoldChoice) {
  return {
    hideUnchangedRegions: { enabled: fold, contextLineCount: context },
  } satisfies editor.IDiffEditorOptions;
}
