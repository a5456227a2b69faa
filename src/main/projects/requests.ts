/*
 * Connects the windows' requests about preferences, projects, identities and roles to the stores
 * that hold them. Requests that change a project answer with the new list for the window that
 * asked, which saves it a second request. Saving an identity also tells the windows, before its
 * tokens have been fetched.
 */
import type { Handlers, Push } from "../../bridge/table";
import { isRecord } from "../../shared/clean";
import type { Preferences } from "../../shared/preferences";
import type { PreferencesStore } from "../app/preferences";
import type { IdentityStore } from "./identity";
import type { Projects } from "./projects";
import type { Roles } from "./roles";

interface ProjectsRequestsDeps {
  prefs: PreferencesStore;
  projects: Projects;
  /** Removes an agent with all its work. */
  discardAgent(id: string): Promise<unknown>;
  identity: IdentityStore;
  roles: Roles;
  push: Push;
}

/** The preferences as windows hold them. */
export const shownPrefs = (prefs: Preferences): Preferences =>
  process.env.QM_NO_SETUP ? { ...prefs, setup: { ...prefs.setup, done: true } } : prefs;

/** Preferences, projects, identities and roles. */
export function projectsRequests(deps: ProjectsRequestsDeps): Handlers {
  const { prefs, projects, discardAgent, identity, roles, push } = deps;
  // The record is read before the wait for `gh`, so a change made meanwhile is not in this answer.
  const identityState = async () => ({ identity: identity.get(), logins: await identity.logins() });
  return {
    "prefs:get": () => shownPrefs(prefs.get()),
    "prefs:set": (_, patch) => prefs.change(isRecord(patch) ? patch : {}),

    "workspaces:get": ({ id }) => projects.list(id),
    "workspaces:activate": ({ id }, path) => {
      // Throws when the folder is gone, and then no list is given.
      projects.activate(id, path);
      return projects.list(id);
    },
    "workspaces:forget": ({ id }, path) => {
      projects.forget(path);
      return projects.list(id);
    },
    "workspaces:remove-missing": async ({ id }, path) => {
      // Has to finish first, or the list could still hold the project and its agents.
      await projects.removeMissing(path, discardAgent);
      return projects.list(id);
    },

    "identity:state": identityState,
    "identity:save": async (_, next) => {
      // Not awaited yet: `save` writes the file and takes over the record before its first wait,
      // so `get` already gives the new one in the push. Waiting here would hold the other windows
      // up until `gh` had answered for every login.
      const saving = identity.save(next);
      // What another window changes next begins from this.
      push("identity", identity.get());
      // A failure to write the file comes out here.
      await saving;
      return identityState();
    },

    "roles:list": (_, folder) => roles.list(folder),
    "roles:save": (_, role) => roles.save(role),
    "roles:delete": (_, id) => roles.delete(id),
  };
}
