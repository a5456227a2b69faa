// Other logins: the program keeps each in the config folder that its environment names.
import { existsSync, mkdirSync, readdirSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { run } from "../../base/run";
import type { AccountSupport } from "../provider";
import { signInOutput } from "./detect";
import { parseJson, recordOf, textOf } from "./json";
import { ownHome } from "./transcript/places";

const STATUS_MS = 15_000;

export const claudeAccounts: AccountSupport = {
  ownHome,
  shared: ["CLAUDE.md", "skills", "commands", "agents"],
  env: (folder) => ({ CLAUDE_CONFIG_DIR: folder }),
  signInArgs: ["auth", "login"],
  async status(path, env) {
    const ask = async (args: string[]) => (await run(path, args, { env, timeoutMs: STATUS_MS })).stdout;
    const { loggedIn, email } = recordOf(parseJson(await signInOutput(ask)));
    return { loggedIn: loggedIn === true, email: textOf(email) ?? "" };
  },
  shareConversation({ sessionId }, from = ownHome(), to = ownHome()) {
    shareSession(join(from, "projects"), join(to, "projects"), sessionId);
  },
};

/** Links one conversation into another projects folder, so that both logins go on in one file. */
function shareSession(from: string, to: string, sessionId: string): void {
  const file = `${sessionId}.jsonl`;
  // The folder it began in: an agent's own may be another by now.
  const project = existsSync(from) && readdirSync(from).find((folder) => existsSync(join(from, folder, file)));
  if (!project || existsSync(join(to, project, file))) return;
  mkdirSync(join(to, project), { recursive: true });
  symlinkSync(join(from, project, file), join(to, project, file));
  // Beside it stands what its subagents wrote.
  const [ours, theirs] = [join(from, project, sessionId), join(to, project, sessionId)];
  if (existsSync(ours) && !existsSync(theirs)) symlinkSync(ours, theirs);
}
