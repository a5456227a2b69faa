// Projects, accounts, identities and roles, as they cross the bridge.
import type { HireOptions } from "./agents";

export interface WorkspaceItem {
  path: string;
  name: string;
  exists: boolean;
  git: boolean;
  /** Repositories directly inside it while it isn't one itself. */
  repos: number;
  agents: number;
  saved: boolean;
}

export interface WorkspaceList {
  active: string | null;
  items: WorkspaceItem[];
}

export interface Account {
  id: string;
  name: string;
  provider: string;
}

/** One login of an agent program; the empty id is the program's own. */
export interface AccountRow extends Account {
  dir: string;
  loggedIn: boolean;
  /** It is one of a cloud platform, which has no sign-in of its own. */
  cloud?: boolean;
  email: string;
  agents: number;
}

export interface IdentityProfile {
  id: string;
  name: string;
  login: string;
  gitName: string;
  gitEmail: string;
}

export interface Identity {
  profiles: IdentityProfile[];
  byProject: Record<string, string>;
}

export interface GhLogin {
  login: string;
  active: boolean;
}

export interface IdentityState {
  identity: Identity;
  logins: GhLogin[];
}

export interface Role {
  id: string;
  title: string;
  blurb: string;
  source: "built-in" | "project" | "your" | "saved";
  nameHint?: string;
  options: HireOptions;
}

export type NewRole = Pick<Role, "title" | "blurb" | "nameHint" | "options">;

export type FileKind = "html" | "markdown" | "pdf" | "image" | "code" | "text" | "other" | "folder";

/** A path that an agent wrote, resolved to what is really there. */
export interface FileInfo {
  path: string;
  name: string;
  kind: FileKind;
  size: number;
  /** It lies under the agent's working folder. */
  inside: boolean;
  rel?: string;
}
