// The start of the app, in order. This list is the only place where the domains meet.
import { homedir } from "node:os";
import { createDesktop, lockInstance } from "../desktop";
import { createFolderChooser } from "./app/chooser";
import { createDispatch, createPushing } from "./app/dispatch";
import { embeddedRules } from "./app/embedded";
import { chooseHome } from "./app/home";
import { contextItems, popUpMenu } from "./app/menus";
import { pageSource } from "./app/page";
import { createQuit, quitOnSignals } from "./app/quit";
import { outsideAddress, windowRequests } from "./app/requests";
import { startUp } from "./app/startUp";
import { createWindows } from "./app/windows";

const home = chooseHome();
const lock = await lockInstance(home);
if (!lock) process.exit(0);

// A fault in one corner must not end the agents of all others.
process.on("uncaughtException", (error) => console.error(error));

const start = startUp({ home, lock, hidden: process.env.QM_HIDDEN === "1" })
  .step("requests", () => ({ dispatch: createDispatch() }))

  .step("desktop", async ({ home, lock, hidden, dispatch }) => {
    const desktop = await createDesktop({
      lock,
      home,
      hidden,
      page: pageSource(),
      browser: process.env.QM_BROWSER,
      zoom: Number(process.env.QM_ZOOM) > 0 ? Number(process.env.QM_ZOOM) : 1.2,
      debug: !!process.env.QM_DEBUG,
      onRequest: dispatch.answer,
      onSend: dispatch.hear,
      onOpenExternal: (_window, url) => void desktop.openExternal(outsideAddress(url)).catch(() => {}),
      embedded: embeddedRules(process.platform === "darwin", (page, at) => {
        const copyText = (text: string) => desktop.clipboard.writeText(text);
        void popUpMenu(page.window, contextItems(at, page, { copyText }), at);
      }),
    });
    return { desktop };
  })

  .step("quit", ({ desktop }) => {
    const quit = createQuit({ wrapUp: () => null, end: () => desktop.close() });
    quitOnSignals(quit);
    desktop.onLost((error) => {
      console.error(`Quillmoor has no window any more: ${error.message}`);
      process.exitCode = 1;
      quit.request();
    });
    return { quit };
  })

  .step("windows", ({ desktop, hidden, quit }) => {
    const windows = createWindows({
      desktop,
      hidden,
      projectOf: () => null,
      onOpened: (window) =>
        window.on("contextMenu", (at) => {
          const copyText = (text: string) => desktop.clipboard.writeText(text);
          void popUpMenu(window, contextItems(at, window, { copyText }), at);
        }),
      onClosed: () => {},
      onAllClosed: quit.request,
    });
    return { windows, ...createPushing(windows.live) };
  })

  .step("what the windows ask", ({ dispatch, windows, desktop }) => {
    const chooseFolder = createFolderChooser({ home: homedir(), recent: () => [] });
    dispatch.handle(windowRequests({ windows, chooseFolder, openExternal: desktop.openExternal }));
  })

  .step("first window", async ({ windows, lock }) => {
    await windows.open();
    lock.onSecondLaunch(() => windows.comeForward());
  });

await start.run().catch((error) => {
  console.error(error.message);
  process.exit(1);
});
