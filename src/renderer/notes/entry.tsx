/*
 * Ties the notes to the main window: a button that toggles the notes window, a chat menu entry
 * that saves an agent's notes, and listeners for what is asked of this window. Those listeners
 * first turn to the project concerned, then tell the agent or open the task.
 */
import { create } from "zustand";
import { errText } from "../../bridge/errors";
import { NOTHING_SAID } from "../../shared/chat";
import { tellAgent } from "../state/agentActions";
import { agentOf } from "../state/agents";
import { openProject } from "../state/projectActions";
import { folderNow } from "../state/projects";
import { openTodo } from "../state/todos";
import type { View } from "../state/views";
import { IconButton } from "../ui/Icons";
import { qm } from "../ui/qm";
import { hint } from "../ui/shortcuts";
import { run } from "../ui/toasts";
import { together } from "../ui/together";

/** Whether the notes can be called from any program. */
const useShortcut = create(() => ({ works: false }));

function NotesButton() {
  const { works } = useShortcut();
  return (
    <IconButton
      icon="notes"
      label="Notes"
      tip={works ? hint("notes") : "Notes that stay above every window"}
      onClick={() => run(() => qm.notes.toggle())}
    />
  );
}

const turnTo = async (folder: string | undefined) => {
  // Without a folder, or with the one already in front, nothing is opened anew.
  if (folder && folder !== folderNow()) await openProject(folder);
};

/** Does what the notes window asks of this one. */
function start(): () => void {
  // If the question fails, `works` stays false and the button's tip names no shortcut.
  void qm.notes.shortcut().then(
    (works) => useShortcut.setState({ works }),
    () => {},
  );
  return together(
    qm.onNotesAsk(({ agentId, message }) => {
      void run(async () => {
        // For an agent that isn't known there is no folder, so the project in front stays.
        await turnTo(agentOf(agentId)?.repoPath);
        await tellAgent(agentId, message, true);
      });
    }),
    qm.onShowTask(async (folder, task) => {
      await turnTo(folder);
      openTodo(task);
    }),
  );
}

/**
 * A failure is turned into words as well, so the promise resolves either way; having nothing to
 * save gets a milder text.
 */
const saveNotes = (agentId: string) =>
  qm.saveNotes(agentId).then(
    () => "Notes saved",
    (error) => (errText(error) === NOTHING_SAID ? "Nothing to save yet" : errText(error)),
  );

export const notes: View = {
  Header: NotesButton,
  start,
  chat: {
    menu: [{ label: "Save notes", about: "A short record, to the notes folder", icon: "notes", run: saveNotes }],
  },
};
