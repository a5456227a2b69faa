/*
 * Shows an agent's files as a tree, tabs and one Monaco editor that swaps models as the active
 * file changes. Documents, tabs and unsaved marks live in the agent's session outside the
 * component, so handlers read them anew through sessionOf instead of trusting the last render.
 * Opening a file loads its document, stores the view state of the one being left, sets the tabs
 * and then shows the new model. The disk is looked at again after work, on window focus and on a
 * pulse while the agent works.
 */
import type { editor } from "monaco-editor/editor/editor.api";
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { fileShows, hasNoText, openTab } from "../../text/editor/fileShows";
import { loadWidget } from "../../text/editor/load";
import { editorOptions } from "../../text/editor/options";
import { SearchField, SmallButton, Wrong } from "../../ui/Controls";
import { IconButton } from "../../ui/Icons";
import { focusOn, holdKeys, offer, usePlace } from "../../ui/keyboard";
import { openFileEvent } from "../../ui/links";
import { qm } from "../../ui/qm";
import { SideSizer, useSideWidth } from "../../ui/SideSizer";
import { showKey } from "../../ui/shortcuts";
import { toast } from "../../ui/toasts";
import { listen } from "../../ui/together";
import { ContextTray } from "../ask/ContextTray";
import { askAbout, linesOf } from "../ask/excerpt";
import { useAskSelection } from "../ask/useAskSelection";
import type { ChangesViewProps } from "../changes/ChangesView";
import type { OpenFile } from "../openFile";
import { useErrors } from "../useErrors";
import { usePulse } from "../usePulse";
import { useWidget } from "../useWidget";
import { FileTabs } from "./FileTabs";
import { FileTree } from "./FileTree";
import { PageFrame, Previewed } from "./PageFrame";
import { type Question, Questions } from "./Questions";
import { holdPlace } from "./scrollPlace";
import {
  closeDoc,
  docOf,
  followDisk,
  keyOf,
  openDoc,
  saveDoc,
  sessionOf,
  setTabs,
  takeFromDisk,
  useSession,
} from "./sessions";
import { isNoText } from "./text";

interface FilesViewProps
  extends Pick<ChangesViewProps, "agentId" | "agentName" | "workDone" | "working" | "onOpenChat"> {
  openFile?: OpenFile;
}

type Range = OpenFile["range"];

/** The files of an agent's folder, and an editor for them. */
export function FilesView({ agentId, agentName, workDone, working, openFile, onOpenChat }: FilesViewProps) {
  const widget = useWidget();
  const { error, run, follow } = useErrors();
  const session = useSession(agentId);
  const { active } = session.tabs;
  const [paths, setPaths] = useState<string[]>();
  const [filter, setFilter] = useState("");
  const [question, setQuestion] = useState<Question>();
  const [previewed, setPreviewed] = useState<ReadonlySet<string>>(new Set());
  // Goes up after a save and after news from disk, which makes a previewed page load again.
  const [saves, setSaves] = useState(0);
  const side = useSideWidth();
  const host = useRef<HTMLDivElement>(null);
  // Undefined before the editor is made and after it is disposed. Handlers that resume after a
  // wait use this to tell whether the view is still there.
  const code = useRef<editor.IStandaloneCodeEditor>(undefined);

  const area = useRef<HTMLDivElement>(null);
  const find = useRef<HTMLInputElement>(null);
  const { attach, view: asking } = useAskSelection({
    agentId,
    agentName,
    host: area,
    describe(from, selection) {
      const code = from.getModel()?.getValueInRange(selection);
      return active && code !== undefined ? askAbout({ path: active, ...linesOf(selection), code }) : undefined;
    },
  });

  const readPaths = useCallback(async () => {
    const next = await qm.code.files(agentId);
    // An unchanged listing keeps the old array, so React has nothing to redraw and the tree's
    // memoized rows hold.
    setPaths((now) => (now?.join("\n") === next.join("\n") ? now : next));
  }, [agentId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was done may have made or deleted files
  useEffect(() => void follow("list", readPaths), [follow, readPaths, workDone]);

  /** Remembers where the person stands in the shown file. */
  const leave = () => {
    // Call this before the tabs or the model change: it looks up the active document, and stores
    // the view state only if the editor really holds that document's model.
    const doc = docOf(agentId, sessionOf(agentId).tabs.active);
    if (doc && code.current?.getModel() === doc.model) doc.view = code.current.saveViewState();
  };

  const show = (path?: string, range?: Range) => {
    const shown = code.current;
    if (!shown) return;
    const doc = docOf(agentId, path);
    // A file without a text document leaves the editor empty, so the previous file's text can't be
    // typed into.
    shown.setModel(doc?.model ?? null);
    if (!doc) return;
    shown.updateOptions({ readOnly: doc.locked });
    if (range) {
      const last = Math.min(range.to, doc.model.getLineCount());
      shown.setSelection({
        startLineNumber: range.from,
        startColumn: 1,
        endLineNumber: last,
        endColumn: doc.model.getLineMaxColumn(last),
      });
      shown.revealLineInCenter(range.from);
    } else if (doc.view) shown.restoreViewState(doc.view);
    // It has come into sight by then.
    queueMicrotask(() => offer(keyOf(agentId, path!)));
  };

  /** Somebody else may have written the file meanwhile. */
  const lookAgain = (path = sessionOf(agentId).tabs.active) =>
    follow("disk", async () => {
      if (!path) return;
      const news = await followDisk(agentId, path, (apply) => {
        // Compared when the new text is applied, not when the look began, as the person may have
        // changed tabs meanwhile. Only the document on show has a scroll place to hold.
        const shown = code.current?.getModel() === docOf(agentId, path)?.model ? code.current : undefined;
        if (shown) holdPlace(shown, apply);
        else apply();
        // The new content may have changed whether the document is locked.
        shown?.updateOptions({ readOnly: docOf(agentId, path)?.locked });
      });
      if (news) setSaves((count) => count + 1);
    });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what may have changed the file is the reason to look
  useEffect(() => void lookAgain(), [workDone]);
  useEffect(() => {
    // The listener is added once, so it goes through the ref to reach the handler of the latest
    // render.
    const onFocus = () => void latest.current.lookAgain();
    return listen(window, "focus", onFocus);
  }, []);
  usePulse(working, async () => {
    // A view that is out of sight skips the read.
    if (!document.hidden && area.current?.checkVisibility()) await lookAgain();
  });

  // The latest click decides what shows: a file that took longer stays a tab behind it.
  const asked = useRef(0);
  const open = (path: string, range?: Range) =>
    run(async () => {
      // Click A, then B: A holds 1 and B raises the count to 2. If A finishes last, 1 no longer
      // matches, so A becomes a tab while B stays active.
      const mine = ++asked.current;
      // What is typed from now on is written into it. Lines are opened to be read: it would take their place.
      const typed = range || hasNoText(path) ? undefined : holdKeys(keyOf(agentId, path));
      // An open document is only compared with the disk. A new one needs Monaco loaded first, and
      // a file without text has nothing to load here.
      const load = async () => {
        if (docOf(agentId, path)) await lookAgain(path);
        else if (!hasNoText(path)) await openDoc(await loadWidget(), agentId, path);
      };
      await (typed?.until(load()) ?? load());
      // Read after the wait, because tabs may have been opened or closed during it.
      const { tabs } = sessionOf(agentId);
      // What was typed for it waits until it shows.
      if (mine !== asked.current) return setTabs(agentId, { ...openTab(tabs, path), active: tabs.active });
      // Has to come before setTabs, since it finds the document being left through the active tab.
      leave();
      setQuestion(undefined);
      // Lines are shown in the source.
      if (range) setPreviewed((before) => new Set([...before].filter((one) => one !== path)));
      setTabs(agentId, openTab(tabs, path));
      show(path, range);
      // A file without text leaves the keyboard where it was.
      queueMicrotask(() => typed?.end());
    });

  const choose = (path: string) => {
    // Makes any open still under way outdated, so it can't take the place of this choice when it
    // finishes.
    asked.current++;
    if (path === sessionOf(agentId).tabs.active) return focusOn(code.current);
    leave();
    setQuestion(undefined);
    setTabs(agentId, { ...sessionOf(agentId).tabs, active: path });
    show(path);
    void lookAgain();
  };

  const close = (path: string, forced = false) => {
    // A file with unsaved changes is brought to the front and asked about instead. The answer to
    // discard comes back here with forced set.
    if (sessionOf(agentId).dirty.has(path) && !forced) {
      choose(path);
      setQuestion({ kind: "discard", path });
      return;
    }
    leave();
    setQuestion(undefined);
    const before = sessionOf(agentId).tabs.active;
    // The editor lets go of a text before that goes.
    if (before === path) code.current?.setModel(null);
    closeDoc(agentId, path);
    const { active: next } = sessionOf(agentId).tabs;
    // Closing a tab in the background leaves the active one, and so the editor, untouched.
    if (next !== before) show(next);
    // The editor has nothing to type into: from here the person gets to the next file.
    if (!docOf(agentId, next)) focusOn(find.current);
  };

  // Without a path it saves the active file. With over set, a file that changed on disk is no
  // reason to stop and ask.
  const save = (path = sessionOf(agentId).tabs.active, over = false) =>
    run(async () => {
      if (!path) return;
      setQuestion(undefined);
      try {
        // A result means that the save was held back because the file changed on disk, and its
        // text there goes into the question. With the editor gone nobody would see a question, so
        // it becomes an error.
        const moved = await saveDoc(agentId, path, over);
        if (!moved) setSaves((count) => count + 1);
        else if (code.current) setQuestion({ kind: "moved", path, onDisk: moved.text });
        else throw new Error(`${path} is not saved: it changed on disk since you opened it.`);
      } catch (error) {
        // The person has gone on to another view, where this one's failure line doesn't show.
        if (!code.current) toast(error);
        // Thrown on so that run gets to handle the failure too.
        throw error;
      }
    });

  // Renewed on each render. The editor's actions and the effects below outlive a render and would
  // otherwise call handlers with old values.
  const latest = useRef({ leave, show, close, save, open, lookAgain });
  latest.current = { leave, show, close, save, open, lookAgain };

  // Makes the editor once Monaco is loaded, and anew for another agent. It starts without a model
  // because the models belong to the session's documents, which stay when the editor goes.
  useLayoutEffect(() => {
    if (!widget) return;
    const { KeyMod, KeyCode, editor: editors } = widget.monaco;
    const made = editors.create(host.current!, { ...editorOptions, model: null, unusualLineTerminators: "off" });
    code.current = made;
    const actions = [
      attach(made),
      made.addAction({
        id: "qm.save",
        label: "Save",
        keybindings: [KeyMod.CtrlCmd | KeyCode.KeyS],
        run: () => void latest.current.save(),
      }),
      made.addAction({
        id: "qm.closeTab",
        label: "Close tab",
        keybindings: [KeyMod.CtrlCmd | KeyCode.KeyW],
        run: () => {
          const path = sessionOf(agentId).tabs.active;
          if (path) latest.current.close(path);
        },
      }),
    ];
    // Coming back to the view shows the active file again, at the place that leave stored.
    latest.current.show(sessionOf(agentId).tabs.active);
    return () => {
      // What is still being read must not take the place of what the person turns to next.
      asked.current++;
      // Must run while the model is still set, or there would be no view state to store. The model
      // is then detached before the editor is disposed.
      latest.current.leave();
      for (const action of actions) action.dispose();
      made.setModel(null);
      made.dispose();
      code.current = undefined;
    };
  }, [widget, agentId, attach]);

  useEffect(() => {
    // Waits for Monaco, since show does nothing without an editor. A new openFile object opens its
    // file again even if the path is the same.
    if (widget && openFile?.path) void latest.current.open(openFile.path, openFile.range);
  }, [widget, openFile]);

  const shows = active === undefined ? "source" : fileShows(active);
  // A page takes the editor's place, either because the file has no text or because its preview is
  // on.
  const isPage = active !== undefined && (hasNoText(active) || previewed.has(active));
  const doc = docOf(agentId, active);
  // Known only after loading: the document exists, but what was read is not text. The editor is
  // hidden then and Save isn't offered.
  const isClosed = !isPage && doc !== undefined && isNoText(doc.saved);
  // The name is the same key that open passes to holdKeys and show passes to offer, which ties
  // keys typed during loading to this file's editor.
  usePlace(doc !== undefined && !isPage && !isClosed, {
    name: keyOf(agentId, active ?? ""),
    picked: false,
    isReady: widget !== undefined,
    // Functions, because the refs are filled only after this render.
    view: () => host.current,
    field: () => code.current,
    // Goes in as typing at the cursor, so it lands as if the person had pressed the keys there.
    write: (text) => code.current!.trigger("keyboard", "type", { text }),
  });
  const label = !active
    ? "Editor"
    : hasNoText(active)
      ? `Editor (${active} is a ${shows === "pdf" ? "PDF" : shows})`
      : `Editing ${active}`;

  // The editor's element is hidden for pages and files that aren't text, never removed, because
  // the Monaco instance is bound to it for as long as it lives.
  return (
    <div className="files" data-reveal-agent={agentId}>
      <div className="stack firm gap-s files-list" style={side.style}>
        <header>
          <h3 className="text-s">Files</h3>
          <IconButton
            icon="reload"
            className="small"
            label="Refresh the file list"
            onClick={() => void follow("list", readPaths)}
          />
        </header>
        <SearchField ref={find} label="Filter files" placeholder="Search…" value={filter} onChange={setFilter} />
        <FileTree paths={paths} filter={filter} active={active} onOpen={(path) => void open(path)} />
        <Wrong>{error}</Wrong>
      </div>
      <SideSizer {...side.sizer} />
      <div className="stack grow files-editor">
        {session.tabs.open.length > 0 && <FileTabs session={session} onChoose={choose} onClose={close} />}
        {active && (
          <header className="ruled across crumb">
            <span className="cut path" title={active} data-reveal={active}>
              <bdi>{active}</bdi>
            </span>
            <span className="said">
              · {hasNoText(active) ? shows : isClosed ? "not text" : widget?.languageFor(active)}
            </span>
            {doc?.locked && !isClosed && (
              <span className="tag code-tag" title="It holds what is not text, which saving would damage">
                read only
              </span>
            )}
            <Previewed path={active} shows={shows} previewed={previewed} onChange={setPreviewed} />
            {shows === "pdf" && (
              <SmallButton title="Open it in the Preview tab" onClick={() => openFileEvent(agentId, active)}>
                Open in Preview
              </SmallButton>
            )}
            {!hasNoText(active) && !isClosed && (
              <SmallButton
                title={`Save this file (${showKey("Mod+S")})`}
                disabled={!session.dirty.has(active)}
                onClick={() => void save()}
              >
                Save{session.dirty.has(active) && " •"}
              </SmallButton>
            )}
          </header>
        )}
        {question && (
          <Questions
            question={question}
            onDiscard={() => close(question.path, true)}
            onSaveOver={() => {
              // The save clears the question itself, so only the focus is left to give back.
              void save(question.path, true);
              focusOn(code.current);
            }}
            onTake={(text) => {
              takeFromDisk(agentId, question.path, text);
              setQuestion(undefined);
              focusOn(code.current);
            }}
            onKeep={() => {
              setQuestion(undefined);
              focusOn(code.current);
            }}
          />
        )}
        <div ref={area} className="editor-area" role="group" aria-label={label} aria-busy={!widget || undefined}>
          <div ref={host} className="editor-text" hidden={!active || isPage || isClosed} />
          {active && isPage && (
            <PageFrame
              key={active}
              agentId={agentId}
              path={active}
              shows={shows}
              saves={shows === "picture" ? workDone : saves}
              text={doc?.model}
            />
          )}
          {!active && <p className="centred diff-hint">Pick a file to edit it</p>}
          {isClosed && <p className="centred diff-hint">This file isn’t text in UTF-8, so it can’t be shown here.</p>}
          {asking}
        </div>
        <ContextTray
          agentId={agentId}
          onJump={({ path, ...range }) => void open(path, range)}
          onOpenChat={onOpenChat}
        />
      </div>
    </div>
  );
}
