import { useState } from "react";
import { errText } from "../../bridge/errors";
import { switchWorkflows, type WorkflowPrefs } from "../../shared/workflows/prefs";
import type { Run } from "../../shared/workflows/run";
import { patchPrefs, useProjects } from "../state/projects";
import { openRuns } from "../state/workflows";
import { qm } from "../ui/qm";
import { Setting } from "./Setting";
import { WorkflowCost } from "./WorkflowCost";
import { WorkflowOffConfirm } from "./WorkflowOffConfirm";

/** Each change sends the whole record, as it is at that moment. */
function change(next: (workflows: WorkflowPrefs) => WorkflowPrefs): void {
  const { prefs } = useProjects.getState();
  if (prefs) patchPrefs({ workflows: next(prefs.workflows) });
}
const turn = (enabled: boolean) => change((workflows) => switchWorkflows(workflows, enabled, Date.now()));

/** Workflows on or off, and how much care a task gets. `asks` about the tasks that are still open. */
export function WorkflowsSetting({ asks }: { asks: boolean }) {
  const workflows = useProjects(({ prefs }) => prefs?.workflows);
  const [open, setOpen] = useState<readonly Run[]>([]);
  const [error, setError] = useState("");
  if (!workflows) return null;

  const turnOff = async () => {
    setError("");
    try {
      const runs = await openRuns();
      if (runs.length > 0) setOpen(runs);
      else turn(false);
    } catch (failure) {
      setError(errText(failure));
    }
  };
  const off = () => {
    setOpen([]);
    turn(false);
  };

  return (
    <>
      <Setting
        name="Workflows"
        about="Agents work in steps, and you approve the ones that matter"
        on={workflows.enabled}
        onChange={(on) => (on || !asks ? turn(on) : void turnOff())}
      >
        {error && (
          <p className="wrong" role="alert">
            {error}
          </p>
        )}
        <WorkflowCost dial={workflows.dial} onDial={(dial) => change((now) => ({ ...now, dial }))} />
      </Setting>
      {open.length > 0 && (
        <WorkflowOffConfirm
          open={open}
          onFinish={off}
          onStop={async () => {
            await qm.workflows.stopAll();
            off();
          }}
          onCancel={() => setOpen([])}
        />
      )}
    </>
  );
}
