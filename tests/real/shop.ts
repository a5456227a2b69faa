// The whole app with the real Claude Code and the stand-in model, for a person with one project.
import { join } from "node:path";
import { newRepo, removeTempFolders, type TestRepo } from "../../src/main/git/fixture";
import { freshHome, type RunningApp, removeHome, startApp, withoutOffice } from "../support/app";
import { type Model, startModel } from "../support/model";
import { claudeHome, installClaude } from "./program";

interface Shop {
  home: string;
  project: string;
  repo: TestRepo;
  model: Model;
  /** What the app was started with, to start it again. */
  env: Record<string, string>;
  app: RunningApp;
}

interface ShopOptions {
  files?: Record<string, string>;
  /** Of Claude Code. */
  settings?: object;
  /** The person has told Claude Code that they trust the project. */
  trusted?: boolean;
  /** What is tested stands in the office. */
  office?: boolean;
  env?: Record<string, string>;
  answer?: Parameters<typeof startModel>[0];
}

export async function openShop(options: ShopOptions = {}): Promise<Shop> {
  const { files = { "door.ts": "1\n" }, settings, trusted = true, office = false, env: more, answer } = options;
  const home = freshHome();
  const model = await startModel(answer);
  const repo = newRepo(join(home, "shop"));
  repo.commit("first", files);
  const env = {
    ...claudeHome(join(home, "person"), model.url, trusted ? [repo.dir] : [], settings),
    ...{ QM_CLAUDE_BIN: await installClaude(), QM_NO_SETUP: "1", ...more },
  };
  const app = await startApp(home, env);
  if (!office) await withoutOffice(app.page);
  return { home, project: repo.dir, repo, model, env, app };
}

/** The app may be another one than at first; what didn't get as far as that is left out. */
export async function closeShop({ app, model, home }: Partial<Pick<Shop, "app" | "model" | "home">>): Promise<void> {
  await app?.quit();
  await model?.close();
  if (home) await removeHome(home);
  removeTempFolders();
}

/** Hires ann there, and opens her chat in the window. */
export async function openChat(app: RunningApp, project: string): Promise<{ id: string; cwd: string }> {
  await app.ask((qm, folder) => qm.activateWorkspace(folder), project);
  const ann = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "acceptEdits" }, "ann"), project);
  await app.page.reload();
  const box = app.page.locator(".chat:visible .cm-content");
  await app.page.locator(".roster-row, .face-btn, [data-agent]").first().waitFor();
  if (!(await box.count())) await app.page.getByText("ann", { exact: true }).first().click();
  await box.waitFor();
  return ann;
}
