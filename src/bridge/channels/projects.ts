import type { Preferences, PreferencesPatch } from "../../shared/preferences";
import type { Identity, IdentityState, NewRole, Role, WorkspaceList } from "../../shared/projects";
import type { ShownStorage } from "../../shared/usage/storage";
import { ask, tell, texts, type } from "../kinds";

// Projects, windows, preferences, identities and roles.
export const projects = {
  "pick-folder": ask("pickFolder", type<() => string | null>),
  "workspaces:get": ask("getWorkspaces", type<() => WorkspaceList>),
  "workspaces:activate": ask("activateWorkspace", texts<(path: string) => WorkspaceList>),
  "workspaces:forget": ask("forgetWorkspace", texts<(path: string) => WorkspaceList>, "projects"),
  "workspaces:remove-missing": ask("removeMissingProject", texts<(path: string) => WorkspaceList>, "projects"),
  "window:new": ask("newWindow", type<() => void>),
  "window:reload": ask("reloadWindow", type<() => void>),
  "prefs:get": ask("getPrefs", type<() => Preferences>),
  "prefs:set": ask("setPrefs", type<(p: PreferencesPatch) => Preferences>),
  // What is being written and is saved nowhere yet, by the window's own names for it; what windows left that are gone goes to the next one.
  "writing:take": ask("takeWriting", type<() => [string, object][]>),
  "writing:keep": tell("keepWriting", type<(key: string, value: object | null) => void>),
  "identity:state": ask("identity.state", type<() => IdentityState>),
  "identity:save": ask("identity.save", type<(i: Identity) => IdentityState>),
  "roles:list": ask("listRoles", texts<(folder?: string) => Role[]>),
  "roles:save": ask("saveRole", type<(r: NewRole) => Role>, "roles"),
  "roles:delete": ask("deleteRole", texts<(id: string) => void>, "roles"),
  "storage:report": ask("storageReport", type<() => ShownStorage>),
  /** Begins it; `storage` is pushed as it gets on. */
  "storage:measure": ask("measureStorage", type<() => void>),
  "perf:enabled": ask("perfEnabled", type<() => boolean>),
  "perf:log": tell("perfLog", type<(entry: Record<string, unknown>) => void>),
};
