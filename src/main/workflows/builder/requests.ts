/*
 * Turns the loosely typed arguments a window sends into checked values and hands them to the
 * builder or to opening. Calls that change a draft or a workflow go through told, which announces
 * the change once the call has succeeded; reading calls don't, and opening announces its own.
 */
import type { Handlers } from "../../../bridge/table";
import { trimmedText, wordOf } from "../../../shared/clean";
import { SAVE_WAYS } from "../../../shared/workflows/drafts";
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
    // Not reached when the builder throws, since the answer is computed first.
    changed();
    return answer;
  };
  // Anything but a number counts as no time given. When opening, that becomes 0, so a missing
  // consent doesn't match a draft's real time.
  const timeOf = (at: unknown) => (typeof at === "number" ? at : undefined);

  return {
    "workflows:builder": (_, project, first, editing, drop) =>
      open({
        project: wordOf(project) ?? "",
        first: trimmedText(first, FIRST_MAX),
        editing: wordOf(editing) ?? "",
        drop: timeOf(drop) ?? 0,
      }),
    "workflows:history": (_, project, id) => builder.historyOf(wordOf(project), id),
    "workflows:proposal": (_, agent, project) => builder.view(agent, wordOf(project)),
    "workflows:propose-save": (_, agent, project, how, at) => {
      // A way that isn't in SAVE_WAYS falls back to saving for the project.
      const way = SAVE_WAYS.find((each) => each === how) ?? "project";
      return told(builder.save(String(agent), wordOf(project), way, timeOf(at)));
    },
    "workflows:propose-edit": async (_, agent, project, workflow, at) =>
      told(await builder.edit(String(agent), wordOf(project), workflow, timeOf(at))),
    "workflows:propose-undo": (_, agent, project) => told(builder.undoEdits(agent, wordOf(project))),
    "workflows:propose-discard": (_, agent) => told(builder.discard(agent)),
  };
}
