import type { editor, IRange } from "monaco-editor/editor/editor.api";
import { useContext, useEffect, useLayoutEffect, useRef } from "react";
import type { DiffPair } from "../../../shared/code";
import { lineDelta } from "../../text/diff";
import { editorOptions, type FoldChoice, foldOptions } from "../../text/editor/options";
import type { CodeExcerpt } from "../../text/sentCode";
import { focusOn } from "../../ui/keyboard";
import { pause } from "../../ui/pause";
import { askAbout, linesOf } from "../ask/excerpt";
import { useAskSelection } from "../ask/useAskSelection";
import { toEditor } from "../files/text";
import { useWidget, type Widget } from "../useWidget";
import { emptyDiff, isLarge, replacedLines } from "./diff";
import { OutwardContext } from "./Files";

/** Given with every change of the options: the editor takes back the names that aren't. */
const NAMES = { originalAriaLabel: "Before", modifiedAriaLabel: "After" };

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
  ...NAMES,
} as const satisfies editor.IStandaloneDiffEditorConstructionOptions;

/** The gone lines stand between the others as a whole, also out of sight: past this many both sides get a column. */
const MOST_GONE = 2_000;
/** Each place where unchanged lines are folded costs the window a few widgets: past this many only longer runs are. */
const MOST_FOLDS = 300;

function countLines(text: string): number {
  let count = 1;
  for (let at = text.indexOf("\n"); at >= 0; at = text.indexOf("\n", at + 1)) count++;
  return count;
}

/** How a pair shows best. Long lines break, and colours come, only where that doesn't hold the page. */
function layoutOf({ original, current }: DiffPair) {
  const lines = countLines(original);
  // Comparing takes long, and most files have fewer lines than that.
  const gone = lines > MOST_GONE ? lineDelta(original, current).removed : 0;
  const apart = gone > MOST_GONE;
  const wrap = apart || isLarge({ original, current }) ? "off" : "on";
  return {
    renderSideBySide: apart,
    splitViewDefaultRatio: current ? 0.5 : 0.9,
    wordWrap: wrap,
    diffWordWrap: wrap,
    hideUnchangedRegions: { minimumLineCount: gone > MOST_FOLDS ? Math.ceil(lines / MOST_FOLDS) : 3 },
  } satisfies editor.IDiffEditorOptions;
}

const NO_BRACKETS = { enabled: false, independentColorPoolPerBracketType: false };

/** So much of a new file the editor lays out at once: all of a long one would hold the window. */
const PART = 500_000;

/** Where the first part of a text ends: behind a line. */
const partOf = (text: string, from = 0): number => text.indexOf("\n", from + PART) + 1 || text.length;

/** Adds the rest of a text part by part. Tells whether it all came. */
async function addRest(model: editor.ITextModel, text: string): Promise<boolean> {
  for (let at = partOf(text); at < text.length; ) {
    await pause();
    if (model.isDisposed()) return false;
    const end = partOf(text, at);
    const { endLineNumber, endColumn } = model.getFullModelRange();
    const range = { startLineNumber: endLineNumber, startColumn: endColumn, endLineNumber, endColumn };
    model.applyEdits([{ range, text: text.slice(at, end) }]);
    at = end;
  }
  return !model.isDisposed();
}

/** Shows other texts. Scrolling and folding stay while it is the same file's; another's shows once it is compared. */
function setTexts({ monaco, languageFor }: Widget, shown: Shown, { name, path, pair }: Wanted) {
  const { diff, compared: before } = shown;
  const language = isLarge(pair) ? "plaintext" : languageFor(path);
  const isThere = pair.original !== "" || pair.current !== "";
  const back = isThere ? shown.back : undefined;
  if (back) shown.back = undefined;
  const state = back?.name === name ? back.view : shown.path === path ? diff.saveViewState() : null;
  // The old texts must not be laid out as the new ones are.
  diff.setModel(null);
  const layout = layoutOf(pair);
  diff.updateOptions({ ...NAMES, ...layout });
  // In one column the old side is hidden, so that the keyboard passes it, and its numbers stand beside the others.
  const apart = layout.renderSideBySide;
  diff.getOriginalEditor().updateOptions({ tabIndex: apart ? 0 : -1, lineNumbersMinChars: apart ? 5 : 7 });
  const current = toEditor(pair.current);
  const first = pair.original ? current.length : partOf(current);
  const compared = diff.createViewModel({
    original: monaco.editor.createModel(toEditor(pair.original), language),
    modified: monaco.editor.createModel(current.slice(0, first), language),
  });
  // The editor would look for brackets from the text's start with each part.
  if (isLarge(pair)) compared.model.modified.updateOptions({ bracketColorizationOptions: NO_BRACKETS });
  diff.setModel(compared);
  // A blank between both sides' numbers.
  const digits = String(countLines(current)).length;
  diff.getModifiedEditor().updateOptions({ lineNumbersMinChars: Math.max(4, digits + 1) });
  if (first < current.length) {
    void addRest(compared.model.modified, current).then((all) => all && state && diff.restoreViewState(state));
  } else if (state) diff.restoreViewState(state);
  // One that is written quicker than it can be compared shows all the same.
  diff.getContainerDomNode().toggleAttribute("data-comparing", !state || back !== undefined);
  // Nobody has looked at a text that is still to come.
  Object.assign(shown, { path: isThere ? path : undefined, compared });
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
  /** Where the person was when the view last went. */
  back?: Left;
}

interface Left {
  name: string;
  view: editor.IDiffEditorViewState | null;
}

/** Where the person was in each agent's changes. */
const left = new Map<string, Left>();

interface Wanted {
  /** Tells the file from itself in another commit or list. */
  name: string;
  path: string;
  pair: DiffPair;
}

/** A selection among the new lines, with the old ones that they replaced. */
function excerptOf(diff: editor.IStandaloneDiffEditor, selection: IRange, path: string): CodeExcerpt {
  const { original, modified } = diff.getModel()!;
  const { from, to } = linesOf(selection);
  // A file that is new had no lines, not even the empty one that the editor shows for it.
  const replaced = original.getValueLength() ? replacedLines(diff.getLineChanges() ?? [], from, to) : undefined;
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
  /** What the file is shown of: a list, or a commit. */
  place: string;
  agentId: string;
  agentName: string;
  path?: string;
  /** There is no file to pick. */
  empty: boolean;
  /** Absent until it was read. */
  pair?: DiffPair;
  /** How often the person went from the list into a file. */
  entered: number;
  fold: FoldChoice;
  onToggleFold(): void;
}

/** One file's change. The editor is made once and shows file after file. */
export function DiffView(props: DiffViewProps) {
  const { place, agentId, agentName, path = "", empty, pair, entered, fold, onToggleFold } = props;
  const name = `${place} ${path}`;
  const widget = useWidget();
  const outward = useContext(OutwardContext);
  const area = useRef<HTMLDivElement>(null);
  const host = useRef<HTMLDivElement>(null);
  const shown = useRef<Shown>(undefined);
  const went = useRef(entered);
  /** Gives the keyboard to the file once it shows. Whoever has gone on to something else by then stays there. */
  const enter = () => {
    const diff = shown.current?.diff;
    if (went.current === entered || !pair || !diff || "comparing" in diff.getContainerDomNode().dataset) return;
    went.current = entered;
    if (document.activeElement?.matches(".pick")) focusOn(diff.getModifiedEditor());
  };
  const latest = useRef({ name, fold, onToggleFold, enter });
  latest.current = { name, fold, onToggleFold, enter };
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
      if (!made.getLineChanges()) return;
      delete made.getContainerDomNode().dataset.comparing;
      latest.current.enter();
    });
    const here: Shown = { diff: made, back: left.get(agentId) };
    shown.current = here;
    return () => {
      shown.current = undefined;
      // One that went before its text came is still to be gone back to.
      left.set(agentId, here.back ?? { name: latest.current.name, view: made.saveViewState() });
      asks.dispose();
      made.dispose();
      drop(here.compared);
    };
  }, [widget, attach, agentId]);

  useEffect(() => shown.current?.diff.updateOptions({ ...NAMES, ...foldOptions(fold) }), [fold]);

  const nothing = pair && path ? emptyDiff(pair) : undefined;
  useLayoutEffect(() => {
    if (!widget || !shown.current) return;
    const texts = pair && nothing === undefined ? pair : { original: "", current: "" };
    setTexts(widget, shown.current, { name, path, pair: texts });
  }, [widget, name, path, pair, nothing]);

  useEffect(enter);

  const only = pair && (pair.original ? !pair.current && "old" : "new");
  const hint = path ? nothing : empty ? "Nothing to review yet" : "Pick a file to review its changes";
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
      {hint && <p className="centred diff-hint">{hint}</p>}
      {asking.view}
    </div>
  );
}
