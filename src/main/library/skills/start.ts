/*
 * Builds the skills service from parts the app already has and routes its requests through
 * dispatch. Plugins are followed once at startup and again from a launch hook, both through one
 * shared gate. Quitting aborts the signal given to the installer.
 */
import { userHome } from "../../app/home";
import { shared } from "../../base/once";
import type { With } from "../../made";
import { createSkills } from ".";
import { npxRunner } from "./installer";
import { skillsRequests } from "./requests";

const PLUGINS_FRESH_MS = 60_000;

type Needs = With<"accounts" | "environment" | "services" | "projects" | "library" | "playbooks" | "libraryLog">;

/** The skills that other programs keep, and the library's in their folders. */
export function startSkills(app: Needs): void {
  const { accounts, environment, services, projects, library, playbooks, libraryLog: log } = app;
  const { quit, push, dispatch } = app;
  const home = userHome();
  const end = new AbortController();
  quit.onEnd(() => end.abort());

  const skills = createSkills({
    ...{ library, home, logins: () => accounts.folders() },
    rules: playbooks.read,
    projects: projects.all,
    runInstaller: npxRunner({ home, env: environment.get, signal: end.signal }),
    onChange: () => push("library-sizes"),
  });
  dispatch.handle(skillsRequests({ skills, log, push }));

  // Plugins are updated by Claude Code as it starts.
  const looked = shared<void>(PLUGINS_FRESH_MS);
  // The catch keeps a failed look from ending as an unhandled rejection, and void means that
  // neither startup nor a launch waits for it.
  const follow = () =>
    void looked.get("", skills.followPlugins).catch((error) => console.error("library, plugins:", error));
  follow();
  services.addToLaunch(() => follow());
}
