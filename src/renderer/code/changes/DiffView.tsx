import type { editor, IRange } from "monaco-editor/editor/editor.api";
import { useContext, useEffect, useLayoutEffect, useRef } from "react";
import type { DiffPair } from "../../../shared/code";
import type { CodeExcerpt } from "../../../shared/sentCode";
import { askAbout, linesOf } from "../ask/excerpt";
import { useAskSelection } from "../ask/useAskSelection";
import { editorOptions, type FoldChoice, foldOptions } from "../editor/options";
import { toEditor } from "../files/text";
import { useWidget, type Widget } from "../useWidget";
import { emptyDiff, replacedLines } from "./diff";
import { OutwardContext } from "./Files";

const OPTIONS = {
  ...editorOptions,
  readOnly: true,
  renderSideBySide: false,
  ignoreTrimWhitespace: false,
  renderMarginRevertIcon: false,
  renderGutterMenu: false,
  renderOverviewRuler: false,
  lineDecorationsWidth: 8,
  glyphMargin: false,
  folding: false,
  wordWrap: "on",
  diffWordWrap: "on",
  lineNumbersMinChars: 4,
  padding: { top: 6, bottom: 6 },
} as const satisfies editor.IStandaloneDiffEditorConstructionOptions;

/** Shows other texts. Scrolling and folding stay while it is the same file's. */
function setTexts({ monaco, languageFor }: Widget, shown: Shown, path: string, { original, current }: DiffPair) {
  const { diff, old } = shown;
  const language = languageFor(path);
  const before = diff.getModel();
  const state = shown.path === path ? diff.saveViewState() : null;
  diff.setModel({
    original: monaco.editor.createModel(toEditor(original), language),
    modified: monaco.editor.createModel(toEditor(current), language),
  });
  if (state) diff.restoreViewState(state);
  // The last texts may still be being compared.
  dispose(old);
  Object.assign(shown, { old: before, path });
}

function dispose(texts?: editor.IDiffEditorModel | null) {
  texts?.original.dispose();
  texts?.modified.dispose();
}

interface Shown {
  diff: editor.IStandaloneDiffEditor;
  path?: string;
  old?: editor.IDiffEditorModel | null;
}

/** A selection among the new lines, with the old ones that they replaced. */
function excerptOf(diff: editor.IStandaloneDiffEditor, selection: IRange, path: string): CodeExcerpt {
  const { original, modified } = diff.getModel()!;
  const { from, to } = linesOf(selection);
  const replaced = replacedLines(diff.getLineChanges() ?? [], from, to);
  const before = replaced && {
    ...replaced,
    code: original.getValueInRange({
      startLineNumber: replaced.from,
      startColumn: 1,
      endLineNumber: replaced.to,
      endColumn: original.getLineMaxColumn(replaced.to),
    }),
  };
  return { path, from, to, code: modified.getValueInRange(selection), after: true, before };
}

interface DiffViewProps {
  agentId: string;
  agentName: string;
  path?: string;
  /** Absent until it was read. */
  pair?: DiffPair;
  fold: FoldChoice;
  onToggleFold(): void;
}

/** One file's change. The editor is made once and shows file after file. */
export function DiffView({ agentId, agentName, path = "", pair, fold, onToggleFold }: DiffViewProps) {
  const widget = useWidget();
  const outward = useContext(OutwardContext);
  const area = useRef<HTMLDivElement>(null);
  const host = useRef<HTMLDivElement>(null);
  const shown = useRef<Shown>(undefined);
  const latest = useRef({ fold, onToggleFold });
  latest.current = { fold, onToggleFold };
  const asking = useAskSelection({
    agentId,
    agentName,
    host: area,
    describe: (_, selection) =>
      path && shown.current ? askAbout(excerptOf(shown.current.diff, selection, outward(path))) : undefined,
  });
  const { attach } = asking;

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
    const asks = attach(current);
    const here: Shown = { diff: made };
    shown.current = here;
    return () => {
      shown.current = undefined;
      asks.dispose();
      const texts = made.getModel();
      made.dispose();
      dispose(texts);
      dispose(here.old);
    };
  }, [widget, attach]);

  useEffect(() => shown.current?.diff.updateOptions(foldOptions(fold)), [fold]);

  const nothing = pair && path ? emptyDiff(pair) : undefined;
  useLayoutEffect(() => {
    if (!widget || !shown.current) return;
    setTexts(widget, shown.current, path, pair && nothing === undefined ? pair : { original: "", current: "" });
  }, [widget, path, pair, nothing]);

  const only = pair && (pair.original ? !pair.current && "old" : "new");
  const hint = path ? nothing : "Pick a file to review its changes";
  return (
    <div
      ref={area}
      className="diff"
      data-only={only || undefined}
      role="group"
      aria-label={path ? `Diff of ${path}` : "Diff"}
      aria-busy={path ? !pair || !widget : undefined}
    >
      <div ref={host} className="diff-texts" data-bare={!pair || hint ? "" : undefined} />
      {hint && <p className="diff-hint">{hint}</p>}
      {asking.view}
    </div>
  );
}
