// An agent that runs the real program as some person has it, and what its tests say to it. Each of them begins with a hire.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach } from "vitest";
import { newRepo } from "../../src/main/git/fixture";
import { type Model, startModel } from "../support/model";
import { type Office, openOffice } from "../support/office";
import { claudeHome, installClaude } from "./program";

export let office: Office;
export let model: Model;
export let root: string;
export let id: string;

afterEach(async ({ task }) => {
  if (task.result?.state === "fail") console.log(await office.screen(id));
  await office.close();
  await model.close();
  rmSync(root, { recursive: true, force: true, maxRetries: 5, retryDelay: 50 });
});

export interface Person {
  settings?: object;
  env?: Record<string, string>;
  /** Files in the config folder of the program, and in the project. */
  config?: Record<string, string>;
  project?: Record<string, string>;
  /** The project is that folder inside a repository, which all of this belongs to. */
  part?: string;
}

/** Hires an agent whose program has that person's settings. */
export async function hire(person: Person = {}) {
  await open(person);
  await office.ready(id);
}

export async function open({ settings = {}, env: more, config = {}, project = {}, part }: Person) {
  const program = await installClaude();
  model = await startModel();
  root = mkdtempSync(join(tmpdir(), "qm-settings-"));
  let env: Record<string, string> = {};
  const configDir = join(root, ".claude");
  office = await openOffice({}, (deps) => {
    deps.binFor = () => program;
    deps.environment = async () => ({ ...env, ...more, CLAUDE_CODE_MAX_RETRIES: "0" });
    const assign = (agent: object) => Object.assign(agent, { account: "own", configDir });
    deps.accounts = { ...deps.accounts, assign, envFor: () => ({}) };
  });
  env = claudeHome(root, model.url, [office.project], settings);
  for (const [name, text] of Object.entries(config)) writeFileSync(join(configDir, name), text);
  for (const [name, text] of Object.entries(project)) {
    mkdirSync(dirname(join(office.project, name)), { recursive: true });
    writeFileSync(join(office.project, name), text);
  }
  if (part !== undefined) newRepo(office.project).commit("Begin");
  const folder = join(office.project, part ?? "");
  ({ id } = await office.ask("add-agent", folder, { permissionMode: "acceptEdits" }));
}

export const send = (text: string) => office.ask("chat:send", id, text);
export const prompts = () => model.requests.flatMap(({ prompt, answers }) => (answers ? [] : prompt));
export const hears = (text: string) => office.until(() => prompts().at(-1)?.includes(text));
export const activity = () => office.agents.turnOf(id)?.activity;
export const atRest = () => office.until(() => activity() !== "thinking");
export const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));
/** On a busy machine what its program runs as it starts still counts as a command that it left running. */
export const sleep = () => {
  const asked = () => office.ask("agent:sleep", id).then(() => true);
  return office.until(() => asked().catch(() => false));
};
/** Keys of the person in the agent's terminal. */
export async function press(...keys: string[]) {
  for (const key of keys) {
    await office.ask("pty-write", id, key);
    await pause(400);
  }
}
export async function say(text: string) {
  await send(text);
  await hears(text);
  await atRest();
}
