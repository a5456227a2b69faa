import { join } from "node:path";
import { accountName } from "../../../shared/accounts";
import type { Services } from "../../agents/services";
import { userHome } from "../../app/home";
import type { Frame } from "../../app/start";
import { shared } from "../../base/once";
import type { Playbooks } from "../playbooks";
import type { Library } from "../store";
import type { UseLog } from "../useLog";
import { createSkills } from ".";
import { npxRunner } from "./installer";
import { skillsRequests } from "./requests";

const CLAUDE = "claude";
const PLUGINS_FRESH_MS = 60_000;

interface Needs extends Frame {
  /** Knows the folder of each added login. */
  accounts: { dirOf(program: string, id: string): string | undefined };
  /** What outside programs are started with. */
  environment: { get(): NodeJS.ProcessEnv };
  services: Services;
  projects: { all(): string[] };
  library: Library;
  playbooks: Playbooks;
  libraryLog: UseLog;
}

/** The skills that other programs keep, and the library's in their folders. */
export function startSkills(app: Needs): void {
  const { accounts, environment, services, projects, library, playbooks, libraryLog: log } = app;
  const { prefs, quit, push, dispatch } = app;
  const home = userHome();
  const end = new AbortController();
  quit.onEnd(() => end.abort());

  const logins = () => {
    const { accounts: known, ownNames } = prefs.get();
    const added = known.flatMap(({ id, name, provider }) => {
      const dir = provider === CLAUDE && accounts.dirOf(CLAUDE, id);
      return dir ? { name, dir } : [];
    });
    return [{ name: accountName(known, "", CLAUDE, ownNames), dir: join(home, ".claude") }, ...added];
  };
  const skills = createSkills({
    ...{ library, home, logins },
    rules: playbooks.read,
    projects: projects.all,
    runInstaller: npxRunner({ home, env: environment.get, signal: end.signal }),
    onChange: () => push("library-sizes"),
  });
  dispatch.handle(skillsRequests({ skills, log, push }));

  // Plugins are updated by Claude Code as it starts.
  const looked = shared<void>(PLUGINS_FRESH_MS);
  const follow = () =>
    void looked.get("", skills.followPlugins).catch((error) => console.error("library, plugins:", error));
  follow();
  services.addToLaunch(() => follow());
}
