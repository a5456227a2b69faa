/*
 * Shows either the workflow list or the builder for the open folder. Which one is decided by a
 * store outside the components, so a builder stays open while the tab is unmounted. Opening a
 * builder, returning to one, going back and saving all change that store through one function,
 * which also sets the key the list shows first.
 */
import { useContext } from "react";
import { create } from "zustand";
import type { ListedAgent } from "../../../shared/agents";
import type { Run } from "../../../shared/workflows/run";
import { addBuilder } from "../../state/agents";
import { useFolder } from "../../state/projects";
import { AskContext } from "../../ui/AskContext";
import { holdKeys } from "../../ui/keyboard";
import { qm } from "../../ui/qm";
import { BuilderSplit, type Building } from "./BuilderSplit";
import { keyOf, type OpenBuilder } from "./scopes";
import { WorkflowList } from "./WorkflowList";

interface Editing {
  /** By the project's folder: each has a builder of its own. */
  building: ReadonlyMap<string, Building>;
  /** The key of the workflow that the list shows first. */
  focus?: string;
}

const useEditing = create<Editing>(() => ({ building: new Map() }));

/**
 * Replaces the map instead of changing it, so the earlier state stays intact. An undefined
 * building removes the folder's builder. The focus is overwritten each time, so leaving it out
 * clears it.
 */
function setBuilding(folder: string, building: Building | undefined, focus?: string): void {
  const next = new Map(useEditing.getState().building);
  if (building) next.set(folder, building);
  else next.delete(folder);
  useEditing.setState({ building: next, focus });
}

/** Shows the builder's page as the person left it. */
export async function returnTo(agent: ListedAgent): Promise<void> {
  const folder = agent.repoPath;
  // Already open for this agent, so what is known about its edited workflow is kept.
  if (useEditing.getState().building.get(folder)?.agent.id === agent.id) return;
  // A draft that can't be read counts as none: the builder still opens, only without a saved
  // workflow to go back to.
  const draft = await qm.workflows.proposal(agent.id, folder).catch(() => null);
  // The scope comes from what was saved, the id and name from the draft. A draft never saved gives
  // no editing at all.
  const editing = draft?.saved && { ...draft.saved, id: draft.workflow.id, name: draft.workflow.name };
  setBuilding(folder, { agent, ...(editing && { editing }) });
}

/** The project's workflows; in their place the builder, while the person works with it. */
export function WorkflowsTab({ runs }: { runs: readonly Run[] }) {
  const folder = useFolder();
  const building = useEditing((state) => (folder ? state.building.get(folder) : undefined));
  const focus = useEditing((state) => state.focus);
  const ask = useContext(AskContext);

  const onBuilder: OpenBuilder = async (first, editing) => {
    if (!folder) return;
    // What is typed from now on is said to the builder.
    const typed = holdKeys();
    // The number is left out at first; passing it back tells which unsaved draft the person agreed
    // to drop.
    const open = (unsaved?: number) => typed.until(qm.workflows.builder(folder, first, editing?.id, unsaved));
    let answer = await open();
    // Asks again if the next answer is still unsaved, each time with the name and number from the
    // latest answer.
    while ("unsaved" in answer) {
      const { name, at } = answer.unsaved;
      const dropped = await ask({
        title: `Drop the draft of ${name}?`,
        body: "It has changes that are not saved. The builder has one draft at a time.",
        confirm: "Drop it",
        danger: true,
      });
      // The held keys must be let go here, since no builder will take them.
      if (!dropped) return typed.end();
      answer = await open(at);
    }
    typed.name(answer.id);
    setBuilding(folder, { agent: addBuilder(answer), ...(editing && { editing }) });
  };
  return folder && building ? (
    <BuilderSplit
      key={building.agent.id}
      {...building}
      onBack={() => setBuilding(folder, undefined, building.editing ? keyOf(building.editing) : focus)}
      onSaved={(entry) => setBuilding(folder, undefined, keyOf(entry))}
    />
  ) : (
    <WorkflowList key={folder} runs={runs} initial={focus} onBuilder={onBuilder} />
  );
}
