// The start of the app, in order. This list is the only place where the domains meet.
import { homedir } from "node:os";
import { delimiter, join } from "node:path";
import { createDesktop, lockInstance } from "../desktop";
import type { AgentRecord } from "../shared/agents";
import { createAccounts } from "./app/accounts";
import { createFolderChooser } from "./app/chooser";
import { createDispatch, createPushing } from "./app/dispatch";
import { embeddedRules } from "./app/embedded";
import { createEnvironment } from "./app/environment";
import { appFolder, chooseHome, userHome } from "./app/home";
import { createIdentity } from "./app/identity";
import { loginPathReader } from "./app/loginPath";
import { rightClickMenu } from "./app/menus";
import { pageSource } from "./app/page";
import { startPageServer } from "./app/pageServer";
import { createPreferences } from "./app/preferences";
import { binFor, createDetector, plainRun, programKeep } from "./app/programs";
import { createQuit, quitOnSignals } from "./app/quit";
import { accountsRequests } from "./app/requests/accounts";
import { filesRequests } from "./app/requests/files";
import { programsRequests } from "./app/requests/programs";
import { projectsRequests } from "./app/requests/projects";
import { terminalsRequests } from "./app/requests/terminals";
import { outsideAddress, windowRequests } from "./app/requests/windows";
import { createRoles } from "./app/roles";
import { startUp } from "./app/startUp";
import { createTerminals } from "./app/terminals";
import { createWindows } from "./app/windows";
import { createWorkspaces } from "./app/workspaces";
import { chatFollower } from "./chat/follower";
import { chatRequests } from "./chat/requests";
import { gitProgram, useGit } from "./git/git";
import { chooseGit, withGitOnPath } from "./git/program";
import { repoFolders } from "./git/repoFolders";
import { isGitRepo } from "./git/repository";
import { slug } from "./git/worktrees";
import type { AgentProvider } from "./providers/provider";
import { providerById, providerOf, providers } from "./providers/registry";
import { usageRequests } from "./usage/requests";
import { createUsage } from "./usage/usage";

const home = chooseHome();
const lock = await lockInstance(home);
if (!lock) process.exit(0);

// A fault in one corner must not end the agents of all others.
process.on("uncaughtException", (error) => console.error(error));

const inHome = (name: string) => join(home, name);

const start = startUp({ lock, hidden: process.env.QM_HIDDEN === "1" })
  .step("preferences", () => ({ prefs: createPreferences(inHome("preferences.json")) }))

  .step("quit", ({ lock }) => {
    const quit = createQuit();
    quit.onRequest(lock.leave);
    quitOnSignals(quit);
    return { quit };
  })

  .step("page file server", async ({ quit }) => {
    const pages = await startPageServer();
    quit.onEnd(pages.close);
    return { pages };
  })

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

  .step("environment", () => ({
    environment: createEnvironment(loginPathReader(), (env) =>
      withGitOnPath(providerById(undefined).env(env), gitProgram(), delimiter),
    ),
  }))

  .step("agent programs", ({ prefs, environment }) => {
    const keep = programKeep();
    const programPath = (provider: AgentProvider) => binFor(provider, prefs.get().providers);
    const accounts = createAccounts({
      home,
      userHome: userHome(),
      providers: providers(),
      prefs,
      binFor: programPath,
      environment: environment.get,
    });
    const detect = createDetector({
      keep,
      binFor: programPath,
      signedIn: accounts.signedIn,
      async run(file, args) {
        await environment.ready;
        return plainRun(file, args, environment.get());
      },
    });
    return { keep, programPath, accounts, detect };
  })

  .step("usage", () => ({ usage: createUsage(home) }))

  .step("projects", () => {
    const identity = createIdentity(inHome("identity.json"));
    return {
      identity,
      tokens: identity.refreshTokens(),
      roles: createRoles({
        file: inHome("roles.json"),
        userHome,
        models: providerById(undefined).models.map(({ value }) => value),
      }),
      workspaces: createWorkspaces({
        file: inHome("workspaces.json"),
        agents: () => [],
        isGitRepo,
        reposIn: repoFolders,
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
    // The browser takes longest: it comes up while the start goes on, and what the page asks waits for its end.
    const firstWindow = windows.open();
    firstWindow.catch(() => {});
    return { windows, firstWindow, ...createPushing(windows.live) };
  })

  .step("terminals", ({ environment, identity, push, quit }) => {
    const terminals = createTerminals({
      integrationDir: inHome("shell-integration"),
      environment: environment.get,
      identityFor: identity.envFor,
      push,
    });
    quit.onEnd(terminals.stop);
    return { terminals };
  })

  .step("chats", ({ push }) => {
    // Until agents can be hired.
    const byId = (_id: string): AgentRecord | undefined => undefined;
    const chats = chatFollower({
      follow: (agent, onItems) => providerOf(agent).transcript.follow(agent, onItems),
      byId,
      push,
    });
    return { byId, chats };
  })

  .step("requests", (app) => {
    const { dispatch, windows, desktop, prefs, workspaces, identity, roles, terminals, usage } = app;
    const { keep, programPath, accounts, detect, pages, byId, chats } = app;
    const chooseFolder = createFolderChooser({ home: homedir(), recent: workspaces.all });
    dispatch.handle(windowRequests({ windows, chooseFolder, openExternal: desktop.openExternal }));
    dispatch.handle(projectsRequests({ prefs, prefsChanged() {}, workspaces, identity, roles }));
    dispatch.handle(terminalsRequests(terminals));
    dispatch.handle(usageRequests(usage));
    dispatch.handle(accountsRequests({ accounts, agents: () => [] }));
    dispatch.handle(
      programsRequests({
        home,
        providers: providers(),
        detect,
        keep,
        binFor: programPath,
        accounts,
        terminals,
        // Until the office has tools to offer.
        mailState: () => "no",
      }),
    );
    dispatch.handle(
      filesRequests({
        folderOf: (id) => byId(id)?.cwd,
        pages,
        openPath: desktop.openPath,
        showInFolder: desktop.showInFolder,
        revealLog: process.env.QM_REVEAL_LOG,
      }),
    );
    dispatch.handle(
      chatRequests({
        home,
        chats,
        byId,
        providerOf,
        projectKey: slug,
        pageOf: (asker) => windows.withId(asker.id) ?? windows.front(),
        showInFolder: desktop.showInFolder,
        revealLog: process.env.QM_REVEAL_LOG,
      }),
    );
  })

  .step("first window", async ({ dispatch, firstWindow, windows, lock }) => {
    dispatch.open();
    await firstWindow;
    lock.onSecondLaunch(() => windows.comeForward());
  });

await start.run().catch((error) => {
  console.error(error.message);
  process.exit(1);
});
