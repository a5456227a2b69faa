import { basename } from "node:path";
import type { Handlers } from "../../bridge/table";
import { wordOf } from "../../shared/clean";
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
    "workflows:definitions": (_, project) => definitions(wordOf(project)),
    "workflows:duplicate": (_, project, id, to) => store.duplicate(wordOf(project), String(id), placeOf(to)),
    "workflows:others": ({ id }, project) =>
      store
        .others(projectsOf(id), wordOf(project))
        .map(({ project, workflows }) => ({ project, name: basename(project), workflows })),
    "workflows:import": (asker, source, id, project, to) => {
      if (!projectsOf(asker.id).includes(source)) throw new Refusal("That workspace is not one this app knows.");
      return store.importFrom(source, String(id), wordOf(project), placeOf(to));
    },
    "workflows:rename": (_, project, id, scope, name) =>
      store.rename(
        wordOf(project),
        String(id),
        scope === "built-in" ? scope : placeOf(scope),
        typeof name === "string" ? name : "",
      ),
    "workflows:remove": (_, project, id, scope) => store.remove(wordOf(project), String(id), placeOf(scope)),
    "workflows:stale": (_, given) => {
      const project = wordOf(given);
      return project ? staleAgents(project) : [];
    },
  };
}

const placeOf = (value: unknown): Place => (value === "project" ? "project" : "global");
