/*
 * Offers a button that ends an open run, and asks in a dialog before anything happens. The button
 * only opens the question; the call that ends the run goes out from the dialog, through attempt,
 * whose busy flag holds both answers back meanwhile.
 */
import { useState } from "react";
import type { Run } from "../../../shared/workflows/run";
import { Button, DangerButton, Wrong } from "../../ui/Controls";
import { withKeyboard } from "../../ui/keyboard";
import { Modal } from "../../ui/Modal";
import { qm } from "../../ui/qm";
import { useAttempt } from "../../ui/useAttempt";

/** Ends a run that goes on, after a question. */
export function EndRun({ run }: { run: Run }) {
  const [asking, setAsking] = useState(false);
  const { busy, error, setError, attempt } = useAttempt();
  // Clears the error as well, or the question would open the next time with the last failure still
  // in it.
  const leave = () => {
    setAsking(false);
    setError("");
  };
  // The dialog is left only once endRun has resolved, so after a failed call the question is still
  // there to be answered again.
  const end = () => attempt(() => qm.workflows.endRun(run.id).then(leave));
  // The question stays when the run ends meanwhile: its answer then says so.
  if (run.status !== "open" && !asking) return null;
  return (
    <div>
      <button type="button" className="btn small danger soft" onClick={() => setAsking(true)}>
        End this run
      </button>
      {asking && (
        <Modal label="End this run" className="confirm" role="alertdialog" onClose={leave}>
          <div className="ask" data-confirm="">
            <h2>End this run?</h2>
            <p>What is left is set aside. This cannot be undone.</p>
            <Wrong>{error}</Wrong>
            <div className="choices">
              {/* Enter must never end anything. */}
              <Button ref={withKeyboard} disabled={busy} onClick={leave}>
                Keep it
              </Button>
              <DangerButton disabled={busy} onClick={end}>
                End run
              </DangerButton>
            </div>
          </div>
        </Modal>
      )}
    </div>
  );
}
