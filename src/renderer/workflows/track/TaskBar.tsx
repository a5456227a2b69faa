/*
 * Shows the track and notices of the last run in an agent's list, as long as workflows are shown
 * and that run has a track. `TaskBar` picks the run, and `Bar` is apart from it because `useTrack`
 * needs a run to work on.
 */
import type { Run } from "../../../shared/workflows/run";
import type { Here } from "../../chat/parts";
import { useRunsOf } from "../../state/workflows";
import { useWorkflowsShown } from "../shown";
import { TaskNotices } from "../TaskNotices";
import { RunBar } from "./RunBar";
import { useTrack } from "./useTrack";

/** The agent's latest task, over its chat; nothing once the task is over. */
export function TaskBar({ agentId, agentName }: Here) {
  // Undefined for an agent without runs, and then nothing is rendered.
  const run = useRunsOf(agentId).at(-1);
  const shown = useWorkflowsShown();
  return run && shown && <Bar key={run.id} run={run} agentName={agentName} />;
}

/**
 * Keyed by the run's id, so another run starts with fresh state.
 */
function Bar({ run, agentName }: { run: Run; agentName: string }) {
  const { ctx, track, landing } = useTrack(run);
  return (
    track && (
      <>
        <RunBar run={run} ctx={ctx} track={track} agentName={agentName} landing={landing} />
        <div className="run-notices">
          <TaskNotices run={run} cut />
        </div>
      </>
    )
  );
}
