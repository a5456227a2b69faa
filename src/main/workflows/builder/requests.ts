import type { Handlers } from "../../../bridge/table";
import { trimmedText } from "../../../shared/clean";
import { SAVE_WAYS } from "../../../shared/workflows/drafts";
import { projectOf } from "../storeRequests";
import type { Builder } from "./builder";
import type { createOpening } from "./opening";

const FIRST_MAX = 4_000;

interface BuilderRequestsDeps {
  builder: Builder;
  open: ReturnType<typeof createOpening>["open"];
  changed(): void;
}

/** The workflow builder as the person uses it. */
export function builderRequests({ builder, open, changed }: BuilderRequestsDeps): Handlers {
  /** Every window looks at the drafts and the workflows again. */
  const told = <T>(answer: T): T => {
    changed();
    return answer;
  };
  const timeOf = (at: unknown) => (typeof at === "number" ? at : undefined);

  return {
    "workflows:builder": (_, project, first, editing, drop) =>
      open({
        project: projectOf(project) ?? "",
        first: trimmedText(first, FIRST_MAX),
        editing: typeof editing === "string" ? editing : "",
        drop: timeOf(drop) ?? 0,
      }),
    "workflows:history": (_, project, id) => builder.historyOf(projectOf(project), String(id)),
    "workflows:proposal": (_, agent, project) => builder.view(String(agent), projectOf(project)),
    "workflows:propose-save": (_, agent, project, how, at) => {
      const way = SAVE_WAYS.find((each) => each === how) ?? "project";
      return told(builder.save(String(agent), projectOf(project), way, timeOf(at)));
    },
    "workflows:propose-edit": async (_, agent, project, workflow, at) =>
      told(await builder.edit(String(agent), projectOf(project), workflow, timeOf(at))),
    "workflows:propose-undo": (_, agent, project) => told(builder.undoEdits(String(agent), projectOf(project))),
    "workflows:propose-discard": (_, agent) => told(builder.discard(agent)),
  };
}
