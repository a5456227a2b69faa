/*
 * Wires the notes window, its shortcut, the note store and the request handlers into the app. The
 * window is created first, because the shortcut and the handlers both use it.
 */
import { join } from "node:path";
import { shortcut } from "../../shared/shortcuts";
import { slug } from "../git/worktrees";
import type { With } from "../made";
import { notesRequests } from "./requests";
import { sessionRequests } from "./sessionRequests";
import { createNoteStore } from "./store";
import { createNotesWindow } from "./window";

/** The person's notes in their own small window, and the records of conversations. */
export function startNotes(app: With<"chats" | "agents" | "records" | "projects" | "todos">): void {
  const { home, hidden, dispatch, desktop, quit, windows, records, rightClick } = app;
  const window = createNotesWindow({
    desktop,
    file: join(home, "notes-window.json"),
    hidden,
    onOpened: (opened) => opened.on("contextMenu", (at) => rightClick(opened, opened, at)),
  });
  // Once told of the quit, the window no longer opens itself again when it is closed.
  quit.onRequest(window.quit);

  const keys = shortcut("notes").keys[0]!.replace("Mod", "Ctrl");
  const toggle = () => void window.toggle().catch((error) => console.error("notes:", error));
  // Waits for the first window, then resolves to whatever onShortcut gives, or to undefined when
  // hidden or on failure. It never rejects, so the handlers can turn it into a plain yes or no.
  const listening = app.firstWindow
    .then(() => (hidden ? undefined : desktop.onShortcut(keys, toggle)))
    .catch(() => undefined);
  // Awaiting it here means that a registration still under way at the end is undone as well.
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
