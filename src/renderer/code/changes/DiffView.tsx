import type { editor } from "monaco-editor/editor/editor.api";
import { useEffect, useLayoutEffect, useRef } from "react";
import type { DiffPair } from "../../../shared/code";
import { editorOptions, type FoldChoice, foldOptions } from "../editor/options";
import { useWidget, type Widget } from "../useWidget";
import { emptyDiff } from "./diff";

/** From this width on, in pixels, the two sides stand beside each other; below they are one text. */
const BESIDE = 1000;

const OPTIONS = {
  ...editorOptions,
  readOnly: true,
  renderSideBySide: true,
  useInlineViewWhenSpaceIsLimited: true,
  renderSideBySideInlineBreakpoint: BESIDE,
  ignoreTrimWhitespace: false,
  renderMarginRevertIcon: false,
  renderGutterMenu: false,
  renderOverviewRuler: false,
  lineDecorationsWidth: 8,
  glyphMargin: false,
  folding: false,
  wordWrap: "on",
  lineNumbersMinChars: 4,
  padding: { top: 6, bottom: 6 },
} as const satisfies editor.IStandaloneDiffEditorConstructionOptions;

/** Another text for the same diff; scrolling and folding stay when it is still the same file. */
function setTexts({ monaco, languageFor }: Widget, diff: editor.IStandaloneDiffEditor, path: string, pair: DiffPair) {
  const language = languageFor(path);
  const before = diff.getModel();
  const state = before && diff.getContainerDomNode().dataset.path === path ? diff.saveViewState() : null;
  diff.setModel({
    original: monaco.editor.createModel(pair.original, language),
    modified: monaco.editor.createModel(pair.current, language),
  });
  diff.getContainerDomNode().dataset.path = path;
  if (state) diff.restoreViewState(state);
  before?.original.dispose();
  before?.modified.dispose();
}

interface DiffViewProps {
  path?: string;
  /** Absent until it was read. */
  pair?: DiffPair;
  fold: FoldChoice;
  onToggleFold(): void;
  /** Wires up the side that holds the new text; what it returns ends that. */
  onReady(diff: editor.IStandaloneDiffEditor, widget: Widget): () => void;
}

/** One file's change. The editor is made once and shows file after file. */
export function DiffView({ path = "", pair, fold, onToggleFold, onReady }: DiffViewProps) {
  const widget = useWidget();
  const host = useRef<HTMLDivElement>(null);
  const diff = useRef<editor.IStandaloneDiffEditor>(undefined);
  const latest = useRef({ fold, onToggleFold, onReady });
  latest.current = { fold, onToggleFold, onReady };

  useLayoutEffect(() => {
    if (!widget) return;
    const { monaco } = widget;
    const made = monaco.editor.createDiffEditor(host.current!, { ...OPTIONS, ...foldOptions(latest.current.fold) });
    made.getOriginalEditor().updateOptions({ lineNumbersMinChars: 7 });
    const current = made.getModifiedEditor();
    current.addAction({
      id: "qm.foldUnchanged",
      label: "Fold or show unchanged code",
      keybindings: [monaco.KeyMod.CtrlCmd | monaco.KeyMod.Alt | monaco.KeyCode.KeyU],
      run: () => latest.current.onToggleFold(),
    });
    current.addAction({
      id: "qm.showHiddenLines",
      label: "Show all hidden lines",
      run: () => void current.getAction("diffEditor.showAllUnchangedRegions")?.run(),
    });
    const undo = latest.current.onReady(made, widget);
    diff.current = made;
    return () => {
      diff.current = undefined;
      undo();
      const texts = made.getModel();
      made.dispose();
      texts?.original.dispose();
      texts?.modified.dispose();
    };
  }, [widget]);

  useEffect(() => diff.current?.updateOptions(foldOptions(fold)), [fold]);

  const nothing = pair && path ? emptyDiff(pair) : undefined;
  useLayoutEffect(() => {
    if (!widget || !diff.current) return;
    setTexts(widget, diff.current, path, pair && nothing === undefined ? pair : { original: "", current: "" });
  }, [widget, path, pair, nothing]);

  const hint = path ? nothing : "Pick a file to review its changes";
  return (
    <div
      className="diff"
      role="group"
      aria-label={path ? `Diff of ${path}` : "Diff"}
      aria-busy={path ? !pair || !widget : undefined}
    >
      <div ref={host} className="diff-texts" data-bare={!pair || hint ? "" : undefined} />
      {hint && <p className="diff-hint">{hint}</p>}
    </div>
  );
}
