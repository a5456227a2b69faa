// The start of the app, in order. This list is the only place where the domains meet.
import { homedir } from "node:os";
import { join } from "node:path";
import { createDesktop, lockInstance } from "../desktop";
import { createFolderChooser } from "./app/chooser";
import { createDispatch, createPushing } from "./app/dispatch";
import { embeddedRules } from "./app/embedded";
import { appFolder, chooseHome } from "./app/home";
import { createIdentity } from "./app/identity";
import { rightClickMenu } from "./app/menus";
import { pageSource } from "./app/page";
import { startPageServer } from "./app/pageServer";
import { createPreferences } from "./app/preferences";
import { createQuit, quitOnSignals } from "./app/quit";
import { projectsRequests } from "./app/requests/projects";
import { outsideAddress, windowRequests } from "./app/requests/windows";
import { createRoles } from "./app/roles";
import { startUp } from "./app/startUp";
import { createWindows } from "./app/windows";
import { createWorkspaces } from "./app/workspaces";
import { useGit } from "./git/git";
import { chooseGit } from "./git/program";
import { isGitRepo } from "./git/repository";

const home = chooseHome();
const lock = await lockInstance(home);
if (!lock) process.exit(0);

// A fault in one corner must not end the agents of all others.
process.on("uncaughtException", (error) => console.error(error));

const inHome = (name: string) => join(home, name);

const start = startUp({ lock, hidden: process.env.QM_HIDDEN === "1" })
  .step("preferences", () => ({ prefs: createPreferences(inHome("preferences.json")) }))

  .step("quit", () => {
    const quit = createQuit();
    quitOnSignals(quit);
    return { quit };
  })

  .step("page file server", async ({ quit }) => {
    const pages = await startPageServer();
    quit.onEnd(pages.close);
    return { pages };
  })

  // The browser comes up while the rest of the start goes on.
  .step("desktop", async ({ lock, hidden, quit, pages }) => {
    const dispatch = createDispatch();
    const desktop = await createDesktop({
      lock,
      home,
      hidden,
      page: pageSource(),
      browser: process.env.QM_BROWSER,
      zoom: Number(process.env.QM_ZOOM) > 0 ? Number(process.env.QM_ZOOM) : undefined,
      debug: !!process.env.QM_DEBUG,
      onRequest: dispatch.answer,
      onSend: dispatch.hear,
      onOpenExternal: (_window, url) => void desktop.openExternal(outsideAddress(url)).catch(() => {}),
      embedded: embeddedRules(process.platform === "darwin", (page, at) => rightClick(page.window, page, at)),
    });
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
  })

  .step("git", () => useGit(chooseGit(appFolder)))

  .step("projects", () => {
    const identity = createIdentity(inHome("identity.json"));
    return {
      identity,
      tokens: identity.refreshTokens(),
      roles: createRoles({ file: inHome("roles.json"), userHome: homedir, models: [] }),
      workspaces: createWorkspaces({
        file: inHome("workspaces.json"),
        agents: () => [],
        isGitRepo,
        reposIn: async () => [],
        discardAgent: async () => {},
      }),
    };
  })

  .step("windows", ({ desktop, hidden, quit, workspaces, rightClick }) => {
    const windows = createWindows({
      desktop,
      hidden,
      projectOf: workspaces.of,
      onOpened: (window) => window.on("contextMenu", (at) => rightClick(window, window, at)),
      onClosed: (window) => workspaces.drop(window.id),
      onAllClosed: quit.request,
    });
    return { windows, ...createPushing(windows.live) };
  })

  .step("requests", ({ dispatch, windows, desktop, prefs, workspaces, identity, roles }) => {
    const chooseFolder = createFolderChooser({ home: homedir(), recent: workspaces.all });
    dispatch.handle(windowRequests({ windows, chooseFolder, openExternal: desktop.openExternal }));
    dispatch.handle(projectsRequests({ prefs, prefsChanged() {}, workspaces, identity, roles }));
  })

  .step("first window", async ({ windows, lock }) => {
    await windows.open();
    lock.onSecondLaunch(() => windows.comeForward());
  });

await start.run().catch((error) => {
  console.error(error.message);
  process.exit(1);
});
