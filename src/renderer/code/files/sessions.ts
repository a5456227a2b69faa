// The files that the person has open, by agent. They outlive the views, so that nobody loses an edit by looking elsewhere.
import type { editor, IDisposable } from "monaco-editor/editor/editor.api";
import { create } from "zustand";
import { textOf, type UnsavedEdit } from "../../../shared/code";
import { type InTurn, inTurn } from "../../../shared/inTurn";
import { agentOf } from "../../state/agents";
import { closeTab, type TabState } from "../../text/editor/fileShows";
import { keepTyped } from "../../ui/keepTyped";
import { qm } from "../../ui/qm";
import type { Widget } from "../useWidget";
import { differingLines, isDamaged, toDisk, toEditor } from "./text";

/** An open file's text. A PDF has none. */
interface Doc {
  model: editor.ITextModel;
  /** As it stands on disk, as far as we know. */
  saved: string;
  /** The editor's text when that was so. */
  clean: string;
  /** It holds what was not text: saving would damage it. */
  locked: boolean;
  /** Where the person left it. */
  view?: editor.ICodeEditorViewState | null;
  watch: IDisposable;
  /** What reads or writes the file does so one after the other. */
  next: InTurn;
}

export interface Session {
  tabs: TabState;
  /** The files with unsaved edits. */
  dirty: ReadonlySet<string>;
}

const EMPTY: Session = { tabs: { open: [] }, dirty: new Set() };

const useSessions = create<Readonly<Record<string, Session>>>(() => ({}));
const docs = new Map<string, Doc>();

export const keyOf = (agentId: string, path: string) => `${agentId}/${path}`;
export const sessionOf = (agentId: string): Session => useSessions.getState()[agentId] ?? EMPTY;
export const useSession = (agentId: string): Session => useSessions((sessions) => sessions[agentId] ?? EMPTY);
export const docOf = (agentId: string, path?: string): Doc | undefined =>
  path === undefined ? undefined : docs.get(keyOf(agentId, path));

function change(agentId: string, part: Partial<Session>): void {
  useSessions.setState({ [agentId]: { ...sessionOf(agentId), ...part } });
}

export function setTabs(agentId: string, tabs: TabState): void {
  change(agentId, { tabs });
}

const isDirty = ({ model, clean }: Doc) => model.getValueLength() !== clean.length || model.getValue() !== clean;

/** Null once it was saved or given up: kept on, it would come back in a window that is opened later. */
const editOf = (doc?: Doc): UnsavedEdit | null =>
  doc && isDirty(doc) ? { text: doc.model.getValue(), saved: doc.saved } : null;

function markDirty(agentId: string, path: string): void {
  const { dirty } = sessionOf(agentId);
  const doc = docOf(agentId, path);
  const is = doc !== undefined && isDirty(doc);
  if (is || dirty.has(path))
    keepTyped(keyOf(agentId, path), () => qm.code.keepUnsaved(agentId, path, editOf(docOf(agentId, path))));
  if (dirty.has(path) === is) return;
  const next = new Set(dirty);
  if (is) next.add(path);
  else next.delete(path);
  change(agentId, { dirty: next });
}

const readText = async (agentId: string, path: string) => textOf(await qm.code.read(agentId, path));

/** The text of a file, read from disk unless it is open, with the edits that were left in it unsaved. */
export async function openDoc({ monaco, languageFor }: Widget, agentId: string, path: string): Promise<void> {
  if (docOf(agentId, path)) return;
  const [onDisk, unsaved] = await Promise.all([
    readText(agentId, path),
    qm.code.unsaved(agentId, path).catch(() => null),
  ]);
  // Whoever changed the file since is asked about when the person saves.
  const saved = unsaved?.saved ?? onDisk;
  // Another click may have been quicker.
  if (docOf(agentId, path)) return;
  const clean = toEditor(saved);
  const address = monaco.Uri.from({ scheme: "qm-file", authority: agentId, path: `/${path}` });
  const model = monaco.editor.createModel(clean, languageFor(path), address);
  model.setEOL(monaco.editor.EndOfLineSequence.LF);
  const watch = model.onDidChangeContent(() => markDirty(agentId, path));
  docs.set(keyOf(agentId, path), { model, saved, clean, locked: isDamaged(saved), watch, next: inTurn() });
  if (unsaved) replaceText(model, unsaved.text);
}

/** Can be undone. The lines that are alike before and behind the change stay, with the cursor in them. */
function replaceText(model: editor.ITextModel, text: string): void {
  const old = model.getValue();
  const { from, to, insert } = differingLines(old, text);
  const [start, end] = [model.getPositionAt(from), model.getPositionAt(to)];
  const range = {
    startLineNumber: start.lineNumber,
    startColumn: start.column,
    endLineNumber: end.lineNumber,
    endColumn: end.column,
  };
  model.pushStackElement();
  model.pushEditOperations([], [{ range, text: insert }], () => null);
  model.pushStackElement();
}

export function closeDoc(agentId: string, path: string): void {
  const doc = docOf(agentId, path);
  docs.delete(keyOf(agentId, path));
  markDirty(agentId, path);
  setTabs(agentId, closeTab(sessionOf(agentId).tabs, path));
  doc?.watch.dispose();
  doc?.model.dispose();
}

/** What stands on disk in place of the text that was read. */
interface Moved {
  /** Absent when the file can't be read any more. */
  text?: string;
}

/**
 * Writes the edits to disk. When someone else changed the file meanwhile, nothing is written unless `over` says so.
 * Saves follow one another: two at once would take each other's text for someone else's, or mix them in the file.
 */
export async function saveDoc(agentId: string, path: string, over = false): Promise<Moved | undefined> {
  const doc = docOf(agentId, path);
  if (!doc || doc.locked) return undefined;
  return doc.next(() => (docOf(agentId, path) === doc ? write(agentId, path, doc, over) : undefined));
}

async function write(agentId: string, path: string, doc: Doc, over: boolean): Promise<Moved | undefined> {
  const clean = doc.model.getValue();
  const text = toDisk(doc.saved, clean);
  if (!over) {
    const now = await readText(agentId, path).then(
      (read): Moved => ({ text: read }),
      (): Moved => ({}),
    );
    if (now.text !== doc.saved && now.text !== text) return now;
  }
  await qm.code.write(agentId, path, text);
  Object.assign(doc, { saved: text, clean });
  markDirty(agentId, path);
  return undefined;
}

/** Takes what stands on disk into the editor, where it can still be undone. */
export function takeFromDisk(agentId: string, path: string, text: string): void {
  const doc = docOf(agentId, path);
  if (!doc) return;
  const clean = toEditor(text);
  Object.assign(doc, { saved: text, clean, locked: isDamaged(text) });
  replaceText(doc.model, clean);
  markDirty(agentId, path);
}

/**
 * An open file without edits shows what stands on disk. Tells whether that was something new; `change` puts it into the
 * editor.
 */
export async function followDisk(
  agentId: string,
  path: string,
  change: (apply: () => void) => void = (apply) => apply(),
): Promise<boolean> {
  const doc = docOf(agentId, path);
  const isClean = () => docOf(agentId, path) === doc && !sessionOf(agentId).dirty.has(path);
  if (!doc || !isClean()) return false;
  return doc.next(async () => {
    const text = isClean() ? await readText(agentId, path) : doc.saved;
    // The person may have begun to type meanwhile.
    if (text === doc.saved || !isClean()) return false;
    change(() => takeFromDisk(agentId, path, text));
    return true;
  });
}

// Edits of an agent that is gone have nowhere to go any more.
const unsaved = () =>
  Object.entries(useSessions.getState()).some(([agentId, { dirty }]) => dirty.size > 0 && agentOf(agentId));

window.addEventListener("beforeunload", (event) => {
  if (unsaved()) event.preventDefault();
});
