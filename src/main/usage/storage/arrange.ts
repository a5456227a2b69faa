// One project's places on the disk: its own folder, then each agent's with those of its subagents, the largest first.
import { basename } from "node:path";
import type { AgentRecord } from "../../../shared/agents";
import { agoInHours } from "../../../shared/times";
import type { StorageArea, StoragePlace } from "../../../shared/usage/storage";
import type { Size } from "./measure";

export type Owner = Pick<AgentRecord, "id" | "name" | "cwd" | "parent" | "activeAt">;

interface Measured {
  path: string;
  agents: readonly Owner[];
  folder: Size;
  worktrees: ({ path: string } & Size)[];
  now: number;
}

export const areaOf = (path: string, name: string, places: StoragePlace[]): StorageArea => ({
  path,
  name,
  bytes: places.reduce((sum, { bytes }) => sum + bytes, 0),
  places,
});

function lastActive(at: number | undefined, now: number): string {
  if (!at) return "never active";
  return `last active ${agoInHours(at, now)}`;
}

function whoWorks(names: string[]): string {
  if (names.length === 0) return "no agent works here";
  return `${names.join(", ")} ${names.length === 1 ? "works" : "work"} here`;
}

const largestFirst = (a: StoragePlace, b: StoragePlace) => b.bytes - a.bytes;

export function arrange({ path, agents, folder, worktrees, now }: Measured): StorageArea {
  const byId = new Map(agents.map((agent) => [agent.id, agent]));
  // Subagents are left out here; those without a measured folder get a place of their own below.
  const here = agents.filter(({ parent, cwd }) => !parent && cwd === path).map(({ name }) => name);
  const own: StoragePlace = {
    id: "folder",
    name: "Project folder",
    note: whoWorks(here),
    ...folder,
    kind: "folder",
    path,
  };

  // The first agent in the list with this folder owns it, so a parent has to stand before a
  // subagent that shares its folder. A subagent whose parent isn't in the list counts as an agent.
  const measured = worktrees.map(({ path, ...size }): StoragePlace => {
    const owner = agents.find(({ cwd }) => cwd === path);
    if (!owner) return { id: path, name: basename(path), note: "no agent", ...size, kind: "orphan", path };
    const { id, name, parent, activeAt } = owner;
    if (parent && byId.has(parent)) {
      return { id, name, note: "subagent · own folder", ...size, kind: "sub", of: parent, path };
    }
    return { id, name, note: `worktree · ${lastActive(activeAt, now)}`, ...size, kind: "agent", path };
  });
  const known = new Set(measured.map(({ id }) => id));
  // Subagents without a measured folder still get a place, but with 0 bytes, as their host's
  // folder would otherwise be counted twice.
  const guests = agents.flatMap(({ id, name, parent }): StoragePlace[] => {
    const host = parent && byId.get(parent);
    if (!host || known.has(id)) return [];
    return [
      { id, name, note: `subagent · shares ${host.name}'s folder`, bytes: 0, regen: 0, kind: "sub", of: host.id },
    ];
  });

  const places = [...measured, ...guests];
  const ids = new Set(places.map(({ id }) => id));
  const subsOf = (id: string) => places.filter(({ of }) => of === id).sort(largestFirst);
  // Depth first: a subagent's own subagents follow it directly, before its next sibling.
  const family = (place: StoragePlace): StoragePlace[] => [place, ...subsOf(place.id).flatMap(family)];
  // Own bytes and those of direct subagents, none deeper: an agent of 30 with a subagent of 25
  // weighs 55 and goes before one of 50.
  const weight = ({ id, bytes }: StoragePlace) => subsOf(id).reduce((sum, sub) => sum + sub.bytes, bytes);
  // A subagent whose parent has no place, say because the parent works in the project folder,
  // stands at the top; otherwise it would be missing from the list.
  const top = places
    .filter(({ kind, of }) => kind === "agent" || (kind === "sub" && !ids.has(of!)))
    .sort((a, b) => weight(b) - weight(a));
  const orphans = places.filter(({ kind }) => kind === "orphan").sort(largestFirst);
  // `basename` of the root folder is empty, so its path serves as the name.
  return areaOf(path, basename(path) || path, [own, ...top.flatMap(family), ...orphans]);
}
