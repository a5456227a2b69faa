// The person's own terminals, from the window down to the shell.
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Qm } from "../src/bridge/qm";
import { freshHome, processesOf, type RunningApp, removeHome, startApp } from "./support/app";

let home: string;
let app: RunningApp;
beforeEach(async () => {
  home = freshHome();
  app = await startApp(home);
});
afterEach(async () => {
  await app.quit();
  await removeHome(home);
});

test("a shell opens in a folder, prints into the window, and ends with the app", async () => {
  const printed = await app.page.evaluate(async (folder) => {
    const { qm } = window as unknown as { qm: Qm };
    let text = "";
    // Listening starts before the shell opens, so no early output is missed. Output comes in
    // pieces, so the text is gathered before it is searched.
    const seen = new Promise<string>((done) => {
      qm.onPtyData((_id, data) => {
        text += data;
        // The terminal shows the typed line too, but there it still reads "in:$PWD". "in:/"
        // appears once the shell has filled in the path.
        if (text.includes("in:/")) done(text);
      });
    });
    const id = await qm.openShell(folder);
    // The sleep keeps a child of the shell alive, so that quitting the app has something to end.
    qm.ptyWrite(id, "echo in:$PWD home:$QM_APP_HOME; sleep 1000\r");
    return seen;
  }, home);
  expect(printed).toContain(`in:${home} home:${home}`);
  expect(await app.page.evaluate(() => (window as unknown as { qm: Qm }).qm.listShells())).toHaveLength(1);
  await app.quit();
  await vi.waitFor(() => expect(processesOf(home)).toEqual([]), 60_000);
});

test("a command that floods its terminal can be stopped at once", async () => {
  const stopped = await app.page.evaluate(async (folder) => {
    const { qm } = window as unknown as { qm: Qm };
    const id = await qm.openShell(folder);
    qm.ptyWrite(id, "yes\r");
    await new Promise((resolve) => setTimeout(resolve, 2_000));
    const done = new Promise((resolve) => {
      // The typed line holds the sum and not its result, so "done:2" proves that the shell ran the
      // echo.
      qm.onPtyData((_id, data) => data.includes("done:2") && resolve(true));
    });
    qm.ptyWrite(id, "\x03");
    qm.ptyWrite(id, "echo done:$((1+1))\r");
    // After ten seconds the timer answers false, so a stuck terminal fails the check below instead
    // of hanging.
    return Promise.race([done, new Promise((resolve) => setTimeout(resolve, 10_000, false))]);
  }, home);
  expect(stopped).toBe(true);
});
