// The roles that an agent can be hired in, in the window's project.
import { create } from "zustand";
import type { HireOptions } from "../../shared/agents";
import type { Role } from "../../shared/projects";
import { qm } from "../ui/qm";
import { folderNow } from "./projects";

export const useRoles = create<Role[]>(() => []);

export async function reloadRoles(): Promise<void> {
  // The folder is noted before the await: if the window has moved to another project meanwhile,
  // the late answer is dropped instead of replacing that project's roles.
  const folder = folderNow();
  const roles = await qm.listRoles(folder ?? "").catch(() => []);
  if (folder === folderNow()) useRoles.setState(roles, true);
}

export async function saveRole(title: string, options: HireOptions): Promise<void> {
  // A refused save throws to the caller before the reload.
  await qm.saveRole({ title, blurb: (options.instructions ?? "").slice(0, 120), options });
  await reloadRoles();
}

export function forgetRoles(): void {
  useRoles.setState([], true);
}
