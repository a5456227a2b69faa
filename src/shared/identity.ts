// Who commits and which GitHub login acts, per project.
import { entriesOf, isRecord, trimmedText } from "./clean";
import type { GhLogin, Identity, IdentityProfile } from "./projects";

/** A valid identity from any value; a profile that breaks a rule is dropped with the picks that name it. */
export function cleanIdentity(raw: unknown): Identity {
  const given = isRecord(raw) ? raw : {};
  const profiles: IdentityProfile[] = [];
  for (const each of Array.isArray(given.profiles) ? given.profiles : []) {
    if (!isRecord(each)) continue;
    const profile: IdentityProfile = {
      id: trimmedText(each.id, 40),
      name: trimmedText(each.name, 60),
      login: trimmedText(each.login, 60),
      gitName: trimmedText(each.gitName, 80),
      gitEmail: trimmedText(each.gitEmail, 120),
    };
    const valid = /^[a-z0-9][a-z0-9-]*$/.test(profile.id) && profile.name && profile.login;
    if (valid && profile.gitEmail.includes("@") && !profiles.some(({ id }) => id === profile.id))
      profiles.push(profile);
  }
  const byProject = entriesOf(given.byProject).filter((entry): entry is [string, string] =>
    profiles.some(({ id }) => id === entry[1]),
  );
  return { profiles, byProject: Object.fromEntries(byProject) };
}

/** The profile of the innermost project that is the folder or holds it. */
export function profileFor({ profiles, byProject }: Identity, folder: string): IdentityProfile | undefined {
  const project = Object.keys(byProject)
    .filter((path) => path === folder || (path && holds(path, folder)))
    .reduce<string | undefined>((best, path) => (best && best.length >= path.length ? best : path), undefined);
  return project === undefined ? undefined : profiles.find(({ id }) => id === byProject[project]);
}

function holds(project: string, folder: string): boolean {
  if (/[/\\]$/.test(project)) return folder.startsWith(project);
  return folder.startsWith(`${project}/`) || folder.startsWith(`${project}\\`);
}

export interface IdentityLine {
  text: string;
  /** The login is signed out on this machine. */
  out: boolean;
}

/** The GitHub login a project's agents act as; null when the project has none of its own. */
export function billboardLine(profile: IdentityProfile | undefined, logins: readonly GhLogin[]): IdentityLine | null {
  if (!profile) return null;
  // GitHub doesn't tell logins apart by case.
  const wanted = profile.login.toLowerCase();
  return { text: profile.login, out: !logins.some(({ login }) => login.toLowerCase() === wanted) };
}
