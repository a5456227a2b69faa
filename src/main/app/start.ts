// The frame in which all domains stand: the person's settings, the end of the app, its desktop and its windows.
import { homedir } from "node:os";
import { join } from "node:path";
import type { Asker } from "../../bridge/table";
import { type Ahead, type BrowserOptions, createDesktop, type DesktopOptions, type InstanceLock } from "../../desktop";
import { keptNews } from "../base/kept";
import { savingNews } from "../base/saving";
import { createFolderChooser } from "./chooser";
import { createDispatch, createPushing } from "./dispatch";
import { embeddedRules } from "./embedded";
import { rightClickMenu } from "./pageMenus";
import { pageSource } from "./pageSource";
import { createPreferences } from "./preferences";
import { createQuit, quitOnSignals } from "./quit";
import { outsideAddress, windowRequests } from "./requests";
import { createWindows } from "./windows";
import { writingRequests } from "./writing";

interface Beginning extends BrowserOptions {
  lock: InstanceLock;
  ahead?: Ahead;
}

export function startSettings({ home, lock }: Beginning) {
  const quit = createQuit();
  quit.onRequest(lock.leave);
  quitOnSignals(quit);
  return { prefs: createPreferences(join(home, "preferences.json")), quit };
}

type Settings = Beginning & ReturnType<typeof startSettings>;

/** `pages` knows the local files that pages show. */
export async function startDesktop(app: Settings & { pages: { pathOf(address: string): string | undefined } }) {
  const { lock, ahead, home, hidden, browser, zoom, debug, quit, pages } = app;
  const dispatch = createDispatch();
  const options: DesktopOptions = {
    lock,
    home,
    hidden,
    browser,
    zoom,
    debug,
    page: pageSource(),
    onRequest: dispatch.answer,
    onSend: dispatch.hear,
    onOpenExternal: (_window, url) => void desktop.openExternal(outsideAddress(url)).catch(() => {}),
    embedded: embeddedRules(process.platform === "darwin", (page, at) => rightClick(page.window, page, at)),
  };
  const desktop = await createDesktop(options, ahead);
  const rightClick = rightClickMenu({
    copyText: desktop.clipboard.writeText,
    showInFolder: desktop.showInFolder,
    pathOf: pages.pathOf,
  });
  quit.onEnd(desktop.close);
  desktop.onLost((error) => {
    console.error(`Quillmoor has no window any more. ${error.message}`);
    process.exitCode = 1;
    quit.request();
  });
  return { desktop, dispatch, rightClick };
}

export type DesktopUp = Settings & Awaited<ReturnType<typeof startDesktop>>;

/** What the windows need to know of projects. */
interface Shown {
  /** The project that the window with this id shows. */
  of(windowId: string): string | null;
  drop(windowId: string): void;
  /** Those worked in lately, newest first. */
  all(): string[];
}

export function startWindows(app: DesktopUp & { projects: Shown }) {
  const { desktop, dispatch, hidden, home, quit, projects, rightClick } = app;
  const windows = createWindows({
    desktop,
    hidden,
    projectOf: projects.of,
    onOpened: (window) => window.on("contextMenu", (at) => rightClick(window, window, at)),
    onClosed: (window) => projects.drop(window.id),
    onAllClosed: quit.request,
  });
  // The browser takes longest: it comes up while the start goes on, and what the page asks waits for its end.
  const firstWindow = windows.open();
  firstWindow.catch(() => {});
  const chooseFolder = createFolderChooser({ home: homedir(), recent: projects.all });
  dispatch.handle(windowRequests({ windows, all: desktop.windows, chooseFolder, openExternal: desktop.openExternal }));
  dispatch.handle(writingRequests(join(home, "writing.json"), (id) => windows.withId(id) !== undefined));
  const pushing = createPushing(windows.live);
  dispatch.onChange(pushing.push);
  quit.onEnd(keptNews.on("kept", () => pushing.push("damaged-file")));
  quit.onEnd(savingNews.on("changed", (why) => pushing.push("saving", why)));
  return {
    windows,
    firstWindow,
    /** The window that asked, or the one in front when that is gone. */
    pageOf: (asker: Asker) => windows.withId(asker.id) ?? windows.front(),
    ...pushing,
  };
}

/** What every domain finds when it starts. */
export type Frame = DesktopUp & ReturnType<typeof startWindows>;
