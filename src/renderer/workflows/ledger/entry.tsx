import { useEffect } from "react";
import type { ListedAgent } from "../../../shared/agents";
import { counted } from "../../../shared/words";
import { windingDown } from "../../../shared/workflows/prefs";
import { useTeam } from "../../state/agents";
import { useAttention } from "../../state/attention";
import { OpenButton } from "../../state/OpenButton";
import type { Openable } from "../../state/open";
import { usePrefs } from "../../state/preferences";
import { useFolder } from "../../state/projects";
import type { View } from "../../state/views";
import { useWaitingRuns } from "../../state/waits";
import { useWorkflows } from "../../state/workflows";
import { late } from "../../ui/late";
import { useWorkflowsShown } from "../shown";

declare module "../../state/open" {
  interface Openable {
    /** How all tasks went; with a run, that one is opened, and with a builder its page. */
    workflows: { run?: string; builder?: ListedAgent };
  }
}

const WorkflowsModal = late(() => import("./WorkflowsModal").then((file) => file.WorkflowsModal));

/** How many runs are still open, and whether workflows are off meanwhile. */
function useEnding() {
  // Until the settings are known, nobody can say that they are off.
  const enabled = usePrefs((prefs) => prefs?.workflows.enabled);
  const open = useWorkflows((known) => known.open);
  return { open, ending: enabled !== undefined && windingDown(enabled, open) };
}

function WorkflowsButton() {
  const shown = useWorkflowsShown();
  const { ending, open } = useEnding();
  const folder = useFolder();
  const waiting = useWaitingRuns();
  const isHere = (project: string) => !folder || project === folder;
  const tasks = useWorkflows(({ runs }) => runs.filter(({ id, project }) => waiting.has(id) && isHere(project)).length);
  // No list of agents has them.
  const builders = useTeam((team) => team.builders);
  const asks = useAttention((attention) => attention.asks);
  const waits = tasks + builders.filter(({ id, repoPath }) => asks[id] && isHere(repoPath)).length;
  if (!shown) return null;
  const tip =
    waits > 0
      ? `${counted(waits, "thing")} waiting for you`
      : ending
        ? `Winding down: ${counted(open, "run")} still open`
        : "Runs and stats of the agents' workflows";
  return (
    <OpenButton
      opens="workflows"
      icon="workflow"
      label={waits > 0 ? `Workflows ${waits}` : "Workflows"}
      tip={tip}
      badge={waits > 0 ? waits : undefined}
    />
  );
}

/** It goes by itself when the last run ends after workflows were switched off. */
function WorkflowsWindow({ run, builder, onClose }: Openable["workflows"] & { onClose(): void }) {
  const shown = useWorkflowsShown();
  const { ending, open } = useEnding();
  // biome-ignore lint/correctness/useExhaustiveDependencies: closing is told once
  useEffect(() => {
    if (!shown) onClose();
  }, [shown]);
  return (
    shown && <WorkflowsModal focusRun={run} builder={builder} windingDown={ending} open={open} onClose={onClose} />
  );
}

export const runs: View = { Header: WorkflowsButton, windows: { workflows: WorkflowsWindow } };
