// The start of the app, in order. This list is the only place where the domains meet.
import { homedir } from "node:os";
import { delimiter, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { Asker } from "../bridge/table";
import { createDesktop, lockInstance } from "../desktop";
import { createAgents } from "./agents";
import { paletteRequests } from "./agents/palette";
import { createRecords } from "./agents/records";
import { RESTART_MS, recentlyRunning, writeRunning } from "./agents/running";
import { createSleeper } from "./agents/sleeper";
import { wrapUp } from "./agents/wrapUp";
import { createFolderChooser } from "./app/chooser";
import { createDispatch, createPushing } from "./app/dispatch";
import { embeddedRules } from "./app/embedded";
import { appFolder, chooseHome, userHome } from "./app/home";
import { rightClickMenu } from "./app/menus";
import { developmentPage, pageSource } from "./app/page";
import { createPreferences } from "./app/preferences";
import { createQuit, quitOnSignals } from "./app/quit";
import { outsideAddress, windowRequests } from "./app/requests";
import { startUp } from "./app/startUp";
import { createWindows } from "./app/windows";
import { listFolderFiles } from "./base/folderFiles";
import { every } from "./base/timers";
import { attachmentsFolder } from "./chat/attachments";
import { chatFollower } from "./chat/follower";
import { chatRequests } from "./chat/requests";
import { startPageServer } from "./files/pageServer";
import { filesRequests } from "./files/requests";
import { commitAll } from "./git/commit";
import { gitProgram, useGit } from "./git/git";
import { chooseGit, withGitOnPath } from "./git/program";
import { repoFolders } from "./git/repoFolders";
import { isGitRepo, shortStatus } from "./git/repository";
import { createGitRequests } from "./git/requests";
import { inSentences } from "./git/sentences";
import { pvdHint, slug } from "./git/worktrees";
import { createAccounts } from "./programs/accounts";
import { accountsRequests } from "./programs/accountsRequests";
import { createEnvironment } from "./programs/environment";
import { loginPathReader } from "./programs/loginPath";
import { binFor, createDetector, plainRun, programKeep } from "./programs/programs";
import { programsRequests } from "./programs/requests";
import { createIdentity } from "./projects/identity";
import { projectsRequests } from "./projects/requests";
import { createRoles } from "./projects/roles";
import { createWorkspaces } from "./projects/workspaces";
import type { AgentProvider } from "./providers/provider";
import { providerById, providerOf, providers } from "./providers/registry";
import { commandRequests } from "./providers/requests";
import { terminalsRequests } from "./terminals/requests";
import { createTerminals } from "./terminals/terminals";
import { usageRequests } from "./usage/requests";
import { createUsage } from "./usage/usage";

const home = chooseHome();
const slow = setTimeout(() => console.log("Quillmoor is still ending; it starts again right after."), 1_000);
const lock = await lockInstance(home).catch((error) => {
  console.error(`Quillmoor can't keep its things in ${home}: ${error.message}`);
  process.exit(1);
});
clearTimeout(slow);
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

  .step("environment", ({ desktop }) => ({
    // The person's start-up files would slow the window down, and nobody needs them before it is there.
    environment: createEnvironment(loginPathReader({ after: desktop.loaded }), (env) =>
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
      environment: environment.whole,
    });
    const detect = createDetector({
      keep,
      binFor: programPath,
      signedIn: accounts.signedIn,
      run: async (file, args) => plainRun(file, args, await environment.whole()),
    });
    return { keep, programPath, accounts, detect };
  })

  .step("usage", () => ({ usage: createUsage(home) }))

  .step("agent records", () => ({
    records: createRecords(inHome("agents.json")),
    recent: recentlyRunning(inHome("running.json"), Date.now(), RESTART_MS),
  }))

  .step("projects", ({ records, environment }) => {
    const identity = createIdentity(inHome("identity.json"));
    return {
      identity,
      // The program that knows them may be where only the login shell looks.
      tokens: environment.whole().then(identity.refreshTokens),
      roles: createRoles({
        file: inHome("roles.json"),
        userHome,
        models: providerById(undefined).models.map(({ value }) => value),
      }),
      workspaces: createWorkspaces({
        file: inHome("workspaces.json"),
        agents: records.all,
        isGitRepo,
        reposIn: repoFolders,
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

  .step("terminals", ({ environment, identity, push, taken, quit }) => {
    const terminals = createTerminals({
      integrationDir: inHome("shell-integration"),
      environment: environment.get,
      identityFor: identity.envFor,
      push,
      taken,
    });
    quit.onEnd(terminals.stop);
    return { terminals };
  })

  .step("chats", ({ push, records }) => ({
    chats: chatFollower({
      follow: (agent, onItems) => providerOf(agent).transcript.follow(agent, onItems),
      byId: records.byId,
      push,
    }),
  }))

  .step("agents", async (app) => {
    const { records, environment, push, windows, prefs, programPath, chats, accounts, identity } = app;
    const { workspaces, usage, hidden, desktop, terminals, quit } = app;
    const agents = createAgents({
      home,
      records,
      push,
      chats,
      accounts,
      usage,
      providerOf,
      preferences: prefs.get,
      binFor: programPath,
      identityFor: identity.envFor,
      rememberProject: workspaces.remember,
      shells: terminals,
      environment: environment.whole,
      pushTo:
        (asker, project) =>
        (channel, ...args) =>
          (windows.withId(asker.id) ?? windows.showing(project))?.push(channel, ...args),
      desktop: {
        hidden,
        focused: () => windows.live().some((window) => window.isFocused()),
        notify: (notice) => void desktop.notify(notice).catch(() => {}),
        // Where the icon can't carry a number, the window's own list has to do.
        setBadge: (count) => void desktop.setBadge(count).catch(() => {}),
        keepAwake: desktop.keepAwake,
        comeForward: windows.comeForward,
      },
      noteRunning: () => noteRunning(),
    });
    const noteRunning = () => {
      // What runs when the app ends stays in the list: a quick restart brings it back.
      if (!quit.quitting()) writeRunning(inHome("running.json"), agents.running(), Date.now());
    };
    const { addToLaunch } = agents.services;
    addToLaunch(() => ({ folders: [attachmentsFolder(home)] }));
    addToLaunch(({ cwd }) => ({ opening: pvdHint(cwd) }));
    for (const provider of providers()) await agents.listen(provider);
    quit.onEnd(agents.close);
    return { agents, noteRunning };
  })

  .step("requests", (app) => {
    const { dispatch, windows, desktop, prefs, workspaces, identity, roles, terminals, usage } = app;
    const { keep, programPath, accounts, detect, pages, records, chats, agents } = app;
    const { byId } = records;
    const chooseFolder = createFolderChooser({ home: homedir(), recent: workspaces.all });
    dispatch.handle(windowRequests({ windows, chooseFolder, openExternal: desktop.openExternal }));
    dispatch.handle(
      projectsRequests({
        prefs,
        prefsChanged: agents.attention.refresh,
        workspaces,
        discardAgent: (id) => agents.remove(id, "discard"),
        identity,
        roles,
      }),
    );
    dispatch.handle(inSentences(agents.requests));
    dispatch.handle(commandRequests(byId));
    dispatch.handle(paletteRequests(agents.commandTaker));
    dispatch.handle(
      createGitRequests({
        agent: byId,
        setBase(id, base) {
          const agent = byId(id);
          if (agent) agent.base = base;
          records.persist();
        },
        listFolderFiles: async (folder) => listFolderFiles(folder),
      }),
    );
    const pageOf = (asker: Asker) => windows.withId(asker.id) ?? windows.front();
    dispatch.handle(terminalsRequests({ terminals, clipboard: desktop.clipboard, pageOf }));
    dispatch.handle(usageRequests(usage));
    dispatch.handle(accountsRequests({ accounts, agents: records.all }));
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
        pageOf,
        showInFolder: desktop.showInFolder,
        costOf: agents.costOf,
        hidden: app.hidden,
        revealLog: process.env.QM_REVEAL_LOG,
      }),
    );
  })

  .step("first window", async ({ dispatch, firstWindow, windows, lock, agents }) => {
    dispatch.open();
    await firstWindow;
    lock.onSecondLaunch(() => windows.comeForward(agents.attention.lastNotice()));
  })

  .step("agents of a moment ago", async ({ agents, records, recent, tokens }) => {
    // Their programs get the person's GitHub login along.
    await Promise.race([tokens, pause(5_000)]);
    const back = recent.filter((id) => records.byId(id) && !records.byId(id)?.parent);
    await Promise.all(back.map((id) => agents.launch(id).catch((error) => console.error("relaunch:", error))));
  })

  .step("timers", ({ agents, records, noteRunning, prefs, quit }) => {
    const sleeper = createSleeper({
      agents: agents.awake,
      afterMs: () => Number(process.env.QM_SLEEP_AFTER_MS) || prefs.get().sleepIdleMinutes * 60_000,
      processes: async (id) => (await agents.commandsOf(id)).length,
      sleep: agents.sleep,
    });
    quit.onEnd(every(2_000, "running", noteRunning));
    quit.onEnd(sleeper.start(Number(process.env.QM_SLEEP_TICK_MS) || 60_000));
    quit.wrapUpWith(() => {
      if (!prefs.get().wrapUp || records.all().length === 0) return null;
      const all = records
        .all()
        .map(({ id, name, cwd, branch }) => ({ id, name, folder: cwd, ownBranch: branch !== null }));
      return wrapUp(
        all,
        {
          pidOf: agents.pidOf,
          listProcs: agents.processes.list,
          stopProc: agents.processes.stop,
          dirty: async (folder) => (await shortStatus(folder)).length > 0,
          commit: commitAll,
        },
        { timeoutMs: 10_000, commit: !developmentPage },
      );
    });
  });

await start.run().catch((error) => {
  console.error(error.message);
  process.exit(1);
});
