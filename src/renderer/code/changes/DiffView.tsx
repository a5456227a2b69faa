import type { editor, IRange } from "monaco-editor/editor/editor.api";
import { useContext, useEffect, useLayoutEffect, useRef } from "react";
import type { DiffPair } from "../../../shared/code";
import type { CodeExcerpt } from "../../../shared/sentCode";
import { lineDelta } from "../../text/diff";
import { editorOptions, type FoldChoice, foldOptions } from "../../text/editor/options";
import { askAbout, linesOf } from "../ask/excerpt";
import { useAskSelection } from "../ask/useAskSelection";
import { toEditor } from "../files/text";
import { useWidget, type Widget } from "../useWidget";
import { emptyDiff, isLarge, replacedLines } from "./diff";
import { OutwardContext } from "./Files";

const OPTIONS = {
  ...editorOptions,
  readOnly: true,
  useInlineViewWhenSpaceIsLimited: false,
  ignoreTrimWhitespace: false,
  renderMarginRevertIcon: false,
  renderGutterMenu: false,
  renderOverviewRuler: false,
  lineDecorationsWidth: 16,
  glyphMargin: false,
  folding: false,
  lineNumbersMinChars: 4,
  padding: { top: 6, bottom: 6 },
} as const satisfies editor.IStandaloneDiffEditorConstructionOptions;

/** The gone lines stand between the others as a whole, also out of sight: past this many both sides get a column. */
const MOST_GONE = 2_000;

/** How a pair shows best. Long lines break, and colours come, only where that doesn't hold the page. */
function layoutOf({ original, current }: DiffPair) {
  const apart = lineDelta(original, current).removed > MOST_GONE;
  const wrap = apart || isLarge({ original, current }) ? "off" : "on";
  return {
    renderSideBySide: apart,
    splitViewDefaultRatio: current ? 0.5 : 0.9,
    wordWrap: wrap,
    diffWordWrap: wrap,
  } satisfies editor.IDiffEditorOptions;
}

/** Shows other texts. Scrolling and folding stay while it is the same file's; another's shows once it is compared. */
function setTexts({ monaco, languageFor }: Widget, shown: Shown, path: string, pair: DiffPair) {
  const { diff, compared: before } = shown;
  const language = isLarge(pair) ? "plaintext" : languageFor(path);
  const state = shown.path === path ? diff.saveViewState() : null;
  // The old texts must not be laid out as the new ones are.
  diff.setModel(null);
  diff.updateOptions(layoutOf(pair));
  const compared = diff.createViewModel({
    original: monaco.editor.createModel(toEditor(pair.original), language),
    modified: monaco.editor.createModel(toEditor(pair.current), language),
  });
  diff.setModel(compared);
  // A blank between both sides' numbers.
  const digits = String(compared.model.modified.getLineCount()).length;
  diff.getModifiedEditor().updateOptions({ lineNumbersMinChars: Math.max(4, digits + 1) });
  if (state) diff.restoreViewState(state);
  else diff.getContainerDomNode().dataset.comparing = "";
  Object.assign(shown, { path, compared });
  drop(before);
}

/** The editor itself would keep the texts, and go on comparing them. */
function drop(compared?: editor.IDiffEditorViewModel) {
  compared?.dispose();
  compared?.model.original.dispose();
  compared?.model.modified.dispose();
}

interface Shown {
  diff: editor.IStandaloneDiffEditor;
  path?: string;
  compared?: editor.IDiffEditorViewModel;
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
    made.onDidUpdateDiff(() => {
      if (made.getLineChanges()) delete made.getContainerDomNode().dataset.comparing;
    });
    const here: Shown = { diff: made };
    shown.current = here;
    return () => {
      shown.current = undefined;
      asks.dispose();
      made.dispose();
      drop(here.compared);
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
