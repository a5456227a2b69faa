/*
 * Draws the notes window: a bar, the open note as editor or preview, a footer, and at most one
 * panel at the side. The notes, agents and project come from the book and are changed through its
 * functions; the page itself holds which panel is open, on which side, and whether the preview is
 * drawn. A panel opens in steps: refresh the project, ask for room in the window, then draw the
 * panel. Making tasks or asking an agent closes it only once that has worked.
 */
import { useEffect, useState } from "react";
import { noteLines, noteTitle } from "../../shared/notes/lines";
import type { NoteInfo, PanelSide } from "../../shared/notes/notes";
import { useTodos } from "../state/todos";
import { followTodoRefs } from "../text/todos/taskLinks";
import { Select, SmallButton } from "../ui/Controls";
import { IconButton } from "../ui/Icons";
import { useConfirm } from "../ui/Modal";
import { qm } from "../ui/qm";
import { keysOf } from "../ui/shortcuts";
import { AskBox } from "./AskBox";
import {
  askAbout,
  attempt,
  chooseProject,
  clearError,
  deleteNote,
  giveTasks,
  makeAll,
  makeSubtask,
  makeTask,
  newNote,
  openNote,
  pin,
  refresh,
  startBook,
  type,
  useBook,
} from "./book";
import { NotesEditor } from "./editor/NotesEditor";
import { MakePanel } from "./MakePanel";
import { NoteList } from "./NoteList";
import { Preview } from "./Preview";
import "./notes.css";

/**
 * In the page's own pixels, before zoom.
 */
const PANEL_WIDTH = 280;

/**
 * To ask, the title is kept beside the line's number, because the number is out of date as soon as
 * a line is added above.
 */
type Panel = { kind: "make" } | { kind: "ask"; line: number; title: string };

/** The line that an agent is asked about, also after the person wrote above it. */
function lineOf({ line, title }: { line: number; title: string }, text: string): number {
  const lines = noteLines(text);
  // The old place is tried first, so that of two lines with the same title the one asked about
  // wins as long as it hasn't moved.
  if (lines[line]?.title === title) return line;
  return lines.find((one) => one.kind === "item" && one.title === title)?.line ?? line;
}

/** The panel beside the note; the window makes room for it. */
function usePanel() {
  const [panel, setPanel] = useState<Panel>();
  const [side, setSide] = useState<PanelSide>("right");
  return {
    panel,
    side,
    show: (next: Panel) =>
      attempt(async () => {
        // Window pixels for each page pixel. With outerWidth 900 and innerWidth 600 it is 1.5, and
        // the panel asks for 420 instead of 280. The maximum keeps a width of 0 from being the
        // divisor.
        const zoom = outerWidth / Math.max(innerWidth, 1);
        // The room is asked for before the panel is drawn, and if that fails no panel appears. The
        // answer says which side it is on; without one it is the right.
        setSide((await qm.notes.side(Math.round(PANEL_WIDTH * zoom))) ?? "right");
        setPanel(next);
      }),
    hide: () =>
      attempt(async () => {
        // The other way round than in show: the panel goes first, then a width of 0 gives the room
        // back.
        setPanel(undefined);
        await qm.notes.side(0);
      }),
  };
}

/** The page of the notes window. */
export function NotesApp() {
  const { projects, folder, agents, notes, open, pinned, error } = useBook();
  const lists = useTodos(({ board }) => board?.lists) ?? [];
  const [drawn, setDrawn] = useState(false);
  const { panel, side, show, hide } = usePanel();
  const [ask, question] = useConfirm();
  const text = open?.text ?? "";
  // Also false when no note is open. "Make tasks…" is off then.
  const isListed = notes.some(({ id }) => id === open?.id);

  useEffect(startBook, []);
  useEffect(() => {
    if (!folder) return;
    // Here is no board: a main window shows the task.
    return followTodoRefs((task) => void attempt(() => qm.notes.showTask(folder, task)));
  }, [folder]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the line stood in the note that was open
  useEffect(() => {
    // Only a question is tied to a line of the note that was left. The panel for making tasks may
    // stay, since it plans from whatever text is open.
    if (panel?.kind === "ask") void hide();
  }, [open?.id]);

  const remove = async ({ id, title }: NoteInfo) => {
    const sure = await ask({
      title: `Delete “${title}”?`,
      body: "The note is deleted. Tasks made from it stay on the board.",
      confirm: "Delete",
      danger: true,
    });
    // Nothing is deleted unless the person confirmed.
    if (sure) await attempt(() => deleteNote(id));
  };
  const showPanel = async (next: Panel) => {
    if (folder) await attempt(() => refresh(folder));
    await show(next);
  };
  // What the editor can do with a line, by its number in the text as it is now.
  const actions = {
    task: (line: number) => void attempt(() => makeTask(line)),
    subtask: (line: number) => void attempt(() => makeSubtask(line)),
    ask: (line: number) => void showPanel({ kind: "ask", line, title: noteLines(text)[line]?.title ?? "" }),
  };

  return (
    <main className={`notes-app ${side}`} role="application" aria-label="Notes">
      {folder && panel?.kind === "make" && (
        <MakePanel
          text={text}
          lists={lists}
          agents={agents}
          onCancel={hide}
          onMake={(agentId) =>
            attempt(async () => {
              // The tasks are made first because giving them needs the result. If the making
              // fails, the panel stays open and nothing is given. With nobody chosen, the tasks
              // are made and left at that.
              const tasks = await makeAll();
              await hide();
              // Another project may be chosen by now, whose tasks have the same numbers.
              if (agentId && open) await giveTasks(open.folder, tasks, agentId);
            })
          }
        />
      )}
      {folder && panel?.kind === "ask" && (
        <AskBox
          key={panel.line}
          title={panel.title}
          agents={agents}
          onClose={hide}
          onSend={(agentId, mode, words) =>
            attempt(async () => {
              // The line is looked up when sending, not when the box opened, as the person may
              // have written in the note meanwhile. If asking fails, hide isn't reached and the
              // words stay in the box.
              await askAbout(lineOf(panel, text), agentId, mode, words);
              await hide();
            })
          }
        />
      )}
      <div className="stack notes-main">
        <header className="ruled across notes-bar">
          <IconButton
            icon="chevron"
            label="Hide notes"
            tip={`Hide (${keysOf("notes")} shows it again)`}
            onClick={() => void attempt(() => qm.notes.hide())}
          />
          <h1 className="cut grow">{noteTitle(text)}</h1>
          <NoteList
            notes={notes}
            open={open?.id}
            onOpen={(id) => void attempt(() => openNote(id))}
            onDelete={(note) => void remove(note)}
          />
          <IconButton
            icon="pin"
            label={pinned ? "Stop keeping on top" : "Keep on top"}
            tip={
              pinned
                ? "It stays above every window. Click to let other windows cover it"
                : "Click to keep it above every window"
            }
            pressed={pinned}
            onClick={() => void attempt(() => pin(!pinned))}
          />
          <IconButton
            icon={drawn ? "pen" : "eye"}
            label={drawn ? "Edit" : "Preview"}
            tip={drawn ? "Back to writing" : "See the Markdown drawn in full"}
            pressed={drawn}
            onClick={() => setDrawn(!drawn)}
          />
          <IconButton
            icon="plus"
            label="New note"
            tip="Start a new note, kept apart from the others"
            onClick={() => {
              // Whoever asks for the preview while the note is made gets it.
              setDrawn(false);
              void attempt(newNote);
            }}
          />
        </header>
        {error && (
          <div role="alert">
            <button type="button" className="notes-error" onClick={clearError}>
              {error}
            </button>
          </div>
        )}
        {open && drawn && <Preview text={text} onChange={type} />}
        {open && !drawn && (
          <NotesEditor key={open.editor ?? open.id} id={open.id} value={text} onChange={type} actions={actions} />
        )}
        <footer className="note across notes-foot">
          <span>{text.length} characters</span>
          <Select
            label="Project"
            value={folder ?? ""}
            choices={projects.map(({ path, name }) => ({ value: path, label: name }))}
            onChange={(path) => void attempt(() => chooseProject(path))}
          />
          <SmallButton
            aria-expanded={panel?.kind === "make"}
            disabled={!isListed}
            onClick={() => void (panel?.kind === "make" ? hide() : showPanel({ kind: "make" }))}
          >
            Make tasks…
          </SmallButton>
        </footer>
      </div>
      {question}
    </main>
  );
}
