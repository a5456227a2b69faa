// Takes a server out of several places at once: what would change is shown first, and done only while it is still the same.
import type { McpRemovalPlan, Removal, RemovalStep } from "../../shared/mcp/connection";
import { byPlace, likeness, type McpServerRow, needsConfirm } from "../../shared/mcp/servers";
import { Refusal } from "../../shared/refusal";
import { digestOf } from "./describe";
import type { McpServerEntry } from "./masks";

interface PlanDeps {
  rows: readonly McpServerRow[];
  row: McpServerRow;
  mode: Removal;
  /** The place that "one" means. */
  placeId?: string;
  /** The person's own list for everywhere. */
  globalFile: string;
  /** A place's entry with every value. */
  entryOf(row: McpServerRow): McpServerEntry | undefined;
}

export function planRemoval({ rows, row, mode, placeId, globalFile, entryOf }: PlanDeps): McpRemovalPlan {
  const places = rows
    .filter((other) => (other.where === "global" || other.where === "project") && other.editable)
    .filter((other) => likeness(other) === likeness(row))
    .sort(byPlace);
  const remove = (place: McpServerRow): RemovalStep => stepOf("remove", place, place.path);

  if (mode === "one") {
    const place = places.find(({ id }) => id === placeId);
    if (!place) throw new Refusal("That is not one of its places.");
    return { steps: [remove(place)], left: [] };
  }
  if (mode === "all") {
    if (places.length === 0) throw new Refusal("It is in none of the places the app can change.");
    return { steps: places.map(remove), left: [] };
  }
  const inProjects = places.filter(({ where }) => where === "project");
  if (inProjects.length === 0) throw new Refusal("It is not in any project.");
  if (mode === "projects") return { steps: inProjects.map(remove), left: [] };

  const kept = places.find(({ where }) => where === "global");
  const source = kept ?? inProjects.find((place) => !needsConfirm(place));
  if (!source) {
    const reason = "Its only copies come with a repo: add it yourself with Add server… so you have seen it";
    throw new Refusal(`${reason}, then keep that one.`);
  }
  // A row shows neither all arguments nor any value: another place may lead to a database of its own.
  const held = (place: McpServerRow) => digestOf(whatItSays(entryOf(place) ?? {}), undefined);
  const same = held(source);
  const isSame = (place: McpServerRow) => place === source || held(place) === same;
  const steps = [...(kept ? [] : [stepOf("add-global", source, globalFile)]), ...inProjects.filter(isSame).map(remove)];
  if (steps.length === 0) {
    throw new Refusal("Each project’s entry holds other values than the one that would stay. Remove them one by one.");
  }
  return { steps, left: inProjects.filter((place) => !isSame(place)).map(({ path, project }) => project ?? path) };
}

/** Some programs write down what others leave out: the usual type, and empty lists. */
function whatItSays(entry: McpServerEntry): McpServerEntry {
  const isEmpty = (value: unknown) => typeof value === "object" && value !== null && Object.keys(value).length === 0;
  return Object.fromEntries(
    Object.entries(entry).filter(([key, value]) => !(key === "type" && value === "stdio") && !isEmpty(value)),
  );
}

const stepOf = (action: RemovalStep["action"], place: McpServerRow, path: string): RemovalStep => ({
  action,
  id: place.id,
  path,
  ...(place.project !== undefined && { project: place.project }),
  repo: action === "remove" && needsConfirm(place),
});

export const sameSteps = (a: readonly RemovalStep[], b: readonly RemovalStep[]): boolean =>
  a.length === b.length && a.every(({ action, id }, at) => action === b[at]!.action && id === b[at]!.id);
