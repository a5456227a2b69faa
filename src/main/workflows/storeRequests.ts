import { basename } from "node:path";
import type { Handlers } from "../../bridge/table";
import { Refusal } from "../../shared/refusal";
import type { WorkflowEntry } from "../../shared/workflows/entries";
import type { Place, WorkflowStore } from "./store";

interface StoreRequestsDeps {
  store: WorkflowStore;
  /** What the project can use, with the state of the skills that are named. */
  definitions(project?: string): WorkflowEntry[];
  /** The project's agents whose programs began without the tools for tasks. */
  staleAgents(project: string): { id: string; name: string }[];
  /** The projects that a window knows. */
  projectsOf(windowId: string): string[];
}

/** Workflows as files: listed, copied, named and removed by the person. */
export function storeRequests({ store, definitions, staleAgents, projectsOf }: StoreRequestsDeps): Handlers {
  return {
    "workflows:definitions": (_, project) => definitions(projectOf(project)),
    "workflows:duplicate": (_, project, id, to) => store.duplicate(projectOf(project), String(id), placeOf(to)),
    "workflows:others": ({ id }, project) =>
      store
        .others(projectsOf(id), projectOf(project))
        .map(({ project, workflows }) => ({ project, name: basename(project), workflows })),
    "workflows:import": (asker, source, id, project, to) => {
      if (!projectsOf(asker.id).includes(source)) throw new Refusal("That workspace is not one this app knows.");
      return store.importFrom(source, String(id), projectOf(project), placeOf(to));
    },
    "workflows:rename": (_, project, id, scope, name) =>
      store.rename(
        projectOf(project),
        String(id),
        scope === "built-in" ? scope : placeOf(scope),
        typeof name === "string" ? name : "",
      ),
    "workflows:remove": (_, project, id, scope) => store.remove(projectOf(project), String(id), placeOf(scope)),
    "workflows:stale": (_, given) => {
      const project = projectOf(given);
      return project ? staleAgents(project) : [];
    },
  };
}

/** A page's word for a project, or for none. */
export const projectOf = (value: unknown): string | undefined =>
  typeof value === "string" && value ? value : undefined;
const placeOf = (value: unknown): Place => (value === "project" ? "project" : "global");
