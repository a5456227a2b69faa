/*
 * Offers the workflows of other workspaces in a popup and copies the chosen one into this project
 * or into the global ones. The list is loaded once for the folder; a click on a row imports at
 * once, to the target chosen at that moment, and hands the new entry to the caller. Failures of
 * loading and of importing end up in the same error line.
 */
import { useEffect, useRef, useState } from "react";
import { errText } from "../../../bridge/errors";
import type { OtherWorkspace, WorkflowEntry } from "../../../shared/workflows/entries";
import { Segments, SmallButton, Wrong } from "../../ui/Controls";
import { withKeyboard } from "../../ui/keyboard";
import { lookUp } from "../../ui/lookUp";
import { Popup } from "../../ui/Popup";
import { useEsc } from "../../ui/popups";
import { qm } from "../../ui/qm";
import { useAttempt } from "../../ui/useAttempt";

interface ImportMenuProps {
  /**
   * Without a folder there is no project to import into, so "Everything" is the one target
   * offered.
   */
  folder: string | undefined;
  onImported(entry: WorkflowEntry): void;
  onClose(): void;
}

/** Takes a workflow over from another project. */
export function ImportMenu({ folder, onImported, onClose }: ImportMenuProps) {
  // Undefined means no answer yet, an empty list that there are no other workspaces; the two get
  // different words below.
  const [others, setOthers] = useState<readonly OtherWorkspace[]>();
  // Read once, when the menu opens. It must match a choice that is offered, hence "global" without
  // a folder.
  const [target, setTarget] = useState<"project" | "global">(folder ? "project" : "global");
  const { busy, error, setError, attempt } = useAttempt();
  const body = useRef<HTMLDivElement>(null);
  useEsc(body, onClose);
  // Setting the error also ends "Loading…", which shows just as long as there is neither a list
  // nor an error.
  useEffect(
    () => lookUp(() => qm.workflows.others(folder), setOthers, { fail: (failure) => setError(errText(failure)) }),
    [folder, setError],
  );

  // `onImported` is chained inside the attempt, so it runs after a successful import only. This
  // doesn't close the menu: that is up to the caller.
  const take = (project: string, id: string) =>
    attempt(() => qm.workflows.import(project, id, folder, target).then(onImported));
  // An entry may come without its `workflow`: its row then shows the id as the name and no steps,
  // and can still be clicked. Rows are disabled while `busy`, so that a second click doesn't start
  // another import.
  return (
    <Popup label="Import a workflow" className="import-workflow">
      <div ref={body}>
        <strong>Import a workflow from another workspace</strong>
        <Wrong>{error}</Wrong>
        <div className="others">
          {!others && !error && <p className="faint">Loading…</p>}
          {others?.length === 0 && <p className="faint">There is no other workspace yet.</p>}
          {others?.map(({ project, name, workflows }) => (
            <div key={project} role="group" aria-label={name}>
              <div className="list-group" title={project}>
                <strong className="cut">{name}</strong>
                <span className="faint num">{workflows.length || "none of its own"}</span>
              </div>
              {workflows.map(({ id, workflow }) => (
                <button
                  key={id}
                  type="button"
                  className="list-row"
                  disabled={busy}
                  onClick={() => void take(project, id)}
                >
                  <span className="words">
                    <strong className="cut">{workflow?.name ?? id}</strong>
                    <small className="cut">{workflow?.steps.map((step) => step.name ?? step.id).join(" · ")}</small>
                  </span>
                </button>
              ))}
            </div>
          ))}
        </div>
        <footer>
          <span className="faint">Keep it in</span>
          <Segments<"project" | "global">
            label="Keep it in"
            className="small"
            value={target}
            choices={[
              ...(folder ? [{ value: "project", label: "This project" } as const] : []),
              { value: "global", label: "Everything" },
            ]}
            onChange={setTarget}
          />
          <SmallButton ref={withKeyboard} onClick={onClose}>
            Close
          </SmallButton>
        </footer>
      </div>
    </Popup>
  );
}
