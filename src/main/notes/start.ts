import { join } from "node:path";
import { shortcut } from "../../shared/shortcuts";
import type { Agents } from "../agents";
import type { Records } from "../agents/crew/records";
import type { Frame } from "../app/start";
import type { ChatFollower } from "../chat/follower";
import { slug } from "../git/worktrees";
import type { Projects } from "../projects/projects";
import { type NotesTodos, notesRequests } from "./requests";
import { sessionRequests } from "./sessionRequests";
import { createNoteStore } from "./store";
import { createNotesWindow } from "./window";

interface Needs extends Frame {
  chats: ChatFollower;
  agents: Agents;
  records: Records;
  projects: Projects;
  todos: NotesTodos;
}

/** The person's notes in their own small window, and the records of conversations. */
export function startNotes(app: Needs): void {
  const { home, hidden, dispatch, desktop, quit, windows, records, rightClick } = app;
  const window = createNotesWindow({
    desktop,
    file: join(home, "notes-window.json"),
    hidden,
    onOpened: (opened) => opened.on("contextMenu", (at) => rightClick(opened, opened, at)),
  });
  quit.onRequest(window.quit);

  const keys = shortcut("notes").keys[0]!.replace("Mod", "Ctrl");
  const toggle = () => void window.toggle().catch((error) => console.error("notes:", error));
  const listening = app.firstWindow
    .then(() => (hidden ? undefined : desktop.onShortcut(keys, toggle)))
    .catch(() => undefined);
  quit.onEnd(async () => (await listening)?.());

  dispatch.handle(
    notesRequests({
      store: createNoteStore(join(home, "pad-notes")),
      window,
      shortcut: listening.then(Boolean),
      todos: app.todos,
      agents: records.all,
      mainWindows: windows,
      projects: app.projects,
      projectKey: slug,
    }),
  );
  dispatch.handle(sessionRequests({ ...app, projectKey: slug, showInFolder: desktop.showInFolder }));
}
