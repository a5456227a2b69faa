import { useState } from "react";
import { errText } from "../../../bridge/errors";
import type { Run } from "../../../shared/workflows/run";
import { withKeyboard } from "../../ui/keyboard";
import { Modal } from "../../ui/Modal";
import { qm } from "../../ui/qm";

/** Ends a run that goes on, after a question. */
export function EndRun({ run }: { run: Run }) {
  const [asking, setAsking] = useState(false);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  const leave = () => {
    setAsking(false);
    setError("");
  };
  const end = async () => {
    setError("");
    setBusy(true);
    try {
      await qm.workflows.endRun(run.id);
      leave();
    } catch (failure) {
      setError(errText(failure));
    }
    setBusy(false);
  };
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
            {error && (
              <p className="wrong" role="alert">
                {error}
              </p>
            )}
            <div className="choices">
              {/* Enter must never end anything. */}
              <button ref={withKeyboard} type="button" className="btn" disabled={busy} onClick={leave}>
                Keep it
              </button>
              <button type="button" className="btn danger" disabled={busy} onClick={end}>
                End run
              </button>
            </div>
          </div>
        </Modal>
      )}
    </div>
  );
}
