// Other logins: the program keeps each in the config folder that its environment names.
import { existsSync, mkdirSync, readdirSync, readFileSync, realpathSync, rmSync, symlinkSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { run } from "../../base/run";
import type { AccountSupport, Environment } from "../provider";
import { configJsonPaths, parseSignIn, signInOutput, signInState } from "./detect";
import { type Json, parseJson, recordOf, textOf } from "./json";
import { ownHome } from "./transcript/places";

const STATUS_MS = 15_000;
/** What a key is known by in the program's record. */
const KEY_END = 20;
/** The person's own commands that give what a model's provider wants to see. Those that renew it may open a browser. */
const HELPERS = ["apiKeyHelper", "awsCredentialExport"];

export const claudeAccounts: AccountSupport = {
  ownHome,
  shared: ["CLAUDE.md", "rules", "skills", "commands", "agents", "output-styles", "keybindings.json"],
  env: (folder) => ({ CLAUDE_CONFIG_DIR: folder }),
  reach(environment, folder) {
    const settings = readConfig(join(folder ?? ownHome(), "settings.json"));
    // The program itself may not be in the folders that they name.
    const { PATH: _theirs, ...named } = textsIn(settings.env);
    const env: Environment = { ...environment, ...named };
    const key = env.ANTHROPIC_API_KEY;
    // A further login is made to be signed in to, unless its own settings name a key.
    const isMeant = !folder || key === named.ANTHROPIC_API_KEY;
    if (key && isTurnedDown(key, folder ?? ownHome(), isMeant)) env.ANTHROPIC_API_KEY = "";
    const helpers = HELPERS.filter((name) => name in settings).map((name) => [name, settings[name]]);
    return { env, settings: Object.fromEntries(helpers) };
  },
  signInArgs: ["auth", "login"],
  async status(path, env) {
    const ask = async (args: string[]) => (await run(path, args, { env, timeoutMs: STATUS_MS })).stdout;
    const output = await signInOutput(ask);
    const { loggedIn, email } = recordOf(parseJson(output));
    const status = parseSignIn(output);
    const cloud = status !== null && !status.loggedIn && signInState(status, "unknown").state === "ready";
    return { loggedIn: loggedIn === true, email: textOf(email) ?? "", ...(cloud && { cloud }) };
  },
  firstFiles(folder): Record<string, string> {
    const isAnswered = (config: Json) => config.hasCompletedOnboarding === true;
    if (isAnswered(readConfig(join(folder, ".claude.json")))) return {};
    const own = configJsonPaths(ownHome(), homedir()).map(readConfig).find(isAnswered);
    if (!own) return {};
    const theme = textOf(own.theme);
    return { ".claude.json": JSON.stringify({ hasCompletedOnboarding: true, ...(theme && { theme }) }) };
  },
  shareConversation({ sessionId }, from = ownHome(), to = ownHome()) {
    shareSession(join(from, "projects"), join(to, "projects"), sessionId);
  },
};

/** A program in a terminal asks once in each login whether it may use a key that it finds; any other one just does. */
function isTurnedDown(key: string, folder: string, isMeant: boolean): boolean {
  const configs = configJsonPaths(folder, homedir()).map(readConfig);
  const answers = configs.map(({ customApiKeyResponses }) => recordOf(customApiKeyResponses));
  const said = (answer: "approved" | "rejected") =>
    answers.some(({ [answer]: keys }) => Array.isArray(keys) && keys.includes(key.slice(-KEY_END)));
  return isMeant ? said("rejected") : !said("approved");
}

/** The program takes a plain 1 or true for its text. */
const textsIn = (value: unknown): Environment =>
  Object.fromEntries(Object.entries(recordOf(value)).map(([name, text]) => [name, String(text)]));

function readConfig(file: string): Json {
  try {
    return recordOf(parseJson(readFileSync(file, "utf8")));
  } catch {
    return {};
  }
}

/**
 * Links one conversation into another projects folder, so that both logins go on in one file. Beside it stands what its
 * subagents wrote: that folder may have come about under either login.
 */
function shareSession(from: string, to: string, sessionId: string): void {
  const file = `${sessionId}.jsonl`;
  // The folder it began in: an agent's own may be another by now.
  const project = existsSync(from) && readdirSync(from).find((folder) => existsSync(join(from, folder, file)));
  if (!project) return;
  mkdirSync(join(to, project), { recursive: true });
  for (const name of [file, sessionId]) share(join(from, project, name), join(to, project, name));
}

function share(original: string, link: string): void {
  if (!existsSync(original) || existsSync(link)) return;
  // One that leads nowhere would be in the way.
  rmSync(link, { force: true });
  symlinkSync(realpathSync(original), link);
}
