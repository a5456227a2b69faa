// The projects that this window knows, and the one it shows.
import { create } from "zustand";
import { baseName } from "../../shared/paths";
import type { WorkspaceList } from "../../shared/projects";
import { recall } from "../ui/memory";
import { qm } from "../ui/qm";

export const useProjects = create<WorkspaceList | undefined>(() => undefined);

/** The project folder that the window shows. */
export const useFolder = () => useProjects((projects) => projects?.active ?? null);
export const folderNow = () => useProjects.getState()?.active ?? null;

/** Without a project the window shows its lobby, once there is one to choose. */
export const useInLobby = () => useProjects((projects) => !!projects && !projects.active && projects.items.length > 0);

export const folderName = (path: string | null): string => (path ? baseName(path) : "");

export function setWorkspaces(projects: WorkspaceList): void {
  useProjects.setState(projects, true);
}

/** The projects as the window begins with them. Older windows kept their folder in the page. */
export async function beginProjects(): Promise<void> {
  const list = await qm.getWorkspaces();
  const legacy = list.active ? null : recall("qm.folder");
  setWorkspaces(legacy ? await qm.activateWorkspace(legacy).catch(() => list) : list);
}

export async function reloadProjects(): Promise<void> {
  setWorkspaces(await qm.getWorkspaces());
}

export function forgetProjects(): void {
  useProjects.setState(undefined, true);
}
