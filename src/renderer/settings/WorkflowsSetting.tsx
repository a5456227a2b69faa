/*
 * Holds the workflows switch and puts a question before switching off while runs are open.
 * Switching on, or off without `asks`, takes effect at once. Otherwise the runs are fetched first,
 * and a list that isn't empty, kept in `open`, is what brings up the dialog. Finishing and
 * stopping both end in `off`; cancelling only empties the list.
 */
import { useState } from "react";
import { switchWorkflows } from "../../shared/workflows/prefs";
import type { Run } from "../../shared/workflows/run";
import { changeWorkflows, useSetting } from "../state/preferences";
import { openRuns } from "../state/workflows";
import { Wrong } from "../ui/Controls";
import { qm } from "../ui/qm";
import { Setting } from "../ui/Setting";
import { useAttempt } from "../ui/useAttempt";
import { WorkflowCost } from "./WorkflowCost";
import { WorkflowOffConfirm } from "./WorkflowOffConfirm";

const ABOUT = "Agents work in steps, and you approve the ones that matter";

const turn = (enabled: boolean) => changeWorkflows((workflows) => switchWorkflows(workflows, enabled, Date.now()));

/** Workflows on or off, and how much care a task gets. `asks` about the tasks that are still open. */
export function WorkflowsSetting({ asks }: { asks: boolean }) {
  const workflows = useSetting("workflows");
  const [open, setOpen] = useState<readonly Run[]>([]);
  const { error, attempt } = useAttempt();

  const turnOff = () =>
    attempt(async () => {
      // Asked at the moment of switching, so the answer is fresh. If it fails, neither branch is
      // reached and workflows stay on.
      const runs = await openRuns();
      if (runs.length > 0) setOpen(runs);
      else turn(false);
    });
  const off = () => {
    setOpen([]);
    turn(false);
  };

  return (
    <>
      <Setting
        name="Workflows"
        about={asks ? `${ABOUT}. Those that run begin with it at their next start.` : ABOUT}
        on={workflows.enabled}
        onChange={(on) => (on || !asks ? turn(on) : void turnOff())}
      >
        <Wrong>{error}</Wrong>
        <WorkflowCost dial={workflows.dial} onDial={(dial) => changeWorkflows((now) => ({ ...now, dial }))} />
      </Setting>
      {open.length > 0 && (
        <WorkflowOffConfirm
          open={open}
          onFinish={off}
          onStop={async () => {
            // Has to succeed before `off`: a refusal throws here, so the dialog stays open and
            // workflows stay on.
            await qm.workflows.stopAll();
            off();
          }}
          onCancel={() => setOpen([])}
        />
      )}
    </>
  );
}
