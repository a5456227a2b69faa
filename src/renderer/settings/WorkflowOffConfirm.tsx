/*
 * Asks what becomes of the open runs before workflows go off, and leaves each of the three answers
 * to a callback. Only stopping goes through `useAttempt`, as it takes time and can be refused; the
 * refusal is shown above the buttons and the question stays until the parent takes it away.
 */
import { counted } from "../../shared/words";
import type { Run } from "../../shared/workflows/run";
import { Button, MainButton, Wrong } from "../ui/Controls";
import { withKeyboard } from "../ui/keyboard";
import { Modal } from "../ui/Modal";
import { useAttempt } from "../ui/useAttempt";

/**
 * The round is named from the second on: a run with one round reads "name: title", one with three
 * "name: title (round 3)".
 */
const runLabel = ({ name, title, rounds }: Run): string =>
  `${name}: ${title}${rounds.length > 1 ? ` (round ${rounds.length})` : ""}`;

interface WorkflowOffConfirmProps {
  /** The open runs. */
  open: readonly Run[];
  onFinish(): void;
  /** Fails with the refusal. */
  onStop(): Promise<void>;
  onCancel(): void;
}

/** Asked when workflows are switched off while tasks still follow one. */
export function WorkflowOffConfirm({ open, onFinish, onStop, onCancel }: WorkflowOffConfirmProps) {
  // While a stop is under way neither it nor finishing can be chosen, but Cancel stays enabled.
  const { busy, error, attempt } = useAttempt();
  return (
    <Modal label="Turn off workflows" className="confirm workflows-off" role="alertdialog" onClose={onCancel}>
      <div className="ask" data-confirm="">
        <h2>
          Turn off workflows? {counted(open.length, "run")} {open.length === 1 ? "is" : "are"} still open.
        </h2>
        <ul>
          {open.map((run) => (
            <li key={run.id}>{runLabel(run)}</li>
          ))}
        </ul>
        <Wrong>{error}</Wrong>
        <div className="choices">
          <MainButton disabled={busy} onClick={onFinish}>
            Let them finish, then hide
          </MainButton>
          <button type="button" className="btn danger soft" disabled={busy} onClick={() => void attempt(onStop)}>
            Stop them now
          </button>
          {/* Enter must never stop anything. */}
          <Button ref={withKeyboard} onClick={onCancel}>
            Cancel
          </Button>
        </div>
        <p className="note">
          Until they finish no new runs start, and the Workflows button stays, marked as winding down.
        </p>
      </div>
    </Modal>
  );
}
