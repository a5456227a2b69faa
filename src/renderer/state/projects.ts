// The window's projects, the person's preferences, the agent programs and the roles.
import { create } from "zustand";
import { billboardLine, type IdentityLine, profileFor } from "../../shared/identity";
import type { Preferences, PreferencesPatch } from "../../shared/preferences";
import type { IdentityState, Role, WorkspaceList } from "../../shared/projects";
import type { ProviderSummary } from "../../shared/providers";
import { qm } from "../ui/qm";
import { run, toast } from "../ui/toasts";

interface Surroundings {
  workspaces?: WorkspaceList;
  prefs?: Preferences;
  providers?: ProviderSummary[];
  roles: Role[];
  identity?: IdentityState;
}

const unknown = (): Surroundings => ({
  workspaces: undefined,
  prefs: undefined,
  providers: undefined,
  roles: [],
  identity: undefined,
});

export const useProjects = create<Surroundings>(unknown);

/** The project folder that the window shows. */
export const useFolder = () => useProjects((store) => store.workspaces?.active ?? null);
export const folderNow = () => useProjects.getState().workspaces?.active ?? null;

/** Without a project the window shows its lobby, once there is one to choose. */
export const useInLobby = () =>
  useProjects(({ workspaces }) => workspaces !== undefined && !workspaces.active && workspaces.items.length > 0);

/** The last name of a path. */
export function folderName(path: string | null): string {
  return path?.split(/[\\/]/).filter(Boolean).at(-1) ?? path ?? "";
}

export function setWorkspaces(workspaces: WorkspaceList): void {
  useProjects.setState({ workspaces });
}

export async function reloadWorkspaces(): Promise<void> {
  setWorkspaces(await qm.getWorkspaces());
}

export function setIdentity(identity: IdentityState): void {
  useProjects.setState({ identity });
}

/** The GitHub login that the window's project acts as. */
export function identityLine(): IdentityLine | null {
  const { identity, workspaces } = useProjects.getState();
  if (!identity || !workspaces?.active) return null;
  return billboardLine(profileFor(identity.identity, workspaces.active), identity.logins);
}

/** Changes on their way to the main process. */
const sent = new Set<PreferencesPatch>();

/** The preferences as the main process tells them, with what it can't know yet. */
export function setPrefs(told: Preferences): void {
  useProjects.setState({ prefs: Object.assign({ ...told }, ...sent) });
}

/** Merges a change into the preferences and sends it; two changes in one turn both land. One that is refused goes: false. */
export async function patchPrefs(patch: PreferencesPatch): Promise<boolean> {
  const { prefs } = useProjects.getState();
  sent.add(patch);
  if (prefs) setPrefs(prefs);
  try {
    await qm.setPrefs(patch);
    sent.delete(patch);
    return true;
  } catch (error) {
    sent.delete(patch);
    toast(error);
    await run(async () => setPrefs(await qm.getPrefs()));
    return false;
  }
}

/** Looks for the agent programs again; none counts as ready when that fails. */
export async function scanProviders(refresh?: boolean): Promise<void> {
  const providers = await qm.listProviders(refresh).catch((): ProviderSummary[] => []);
  useProjects.setState({ providers });
}

/** Says where an agent program is, and looks there. An empty path: it is looked for. */
export async function placeProgram(id: string, path: string): Promise<void> {
  await patchPrefs({ providers: { ...useProjects.getState().prefs?.providers, [id]: { path } } });
  await scanProviders(true);
}

export async function reloadRoles(): Promise<void> {
  const folder = folderNow();
  const roles = await qm.listRoles(folder ?? "").catch((): Role[] => []);
  if (folder === folderNow()) useProjects.setState({ roles });
}

export function forgetProjects(): void {
  useProjects.setState(unknown());
}

/** Each change sends the whole record, as it is at that moment. */
export function changeWorkflows(next: (workflows: Preferences["workflows"]) => Preferences["workflows"]): void {
  const { prefs } = useProjects.getState();
  if (prefs) void patchPrefs({ workflows: next(prefs.workflows) });
}
