import type { Need, NeedActions } from "../shell/needs";
import { DialogHead, Modal } from "../ui/Modal";
import { NeedPanel } from "./NeedPanel";

interface InputDialogProps {
  agentName: string;
  need: Need;
  /** How many more wait behind it. */
  more: number;
  actions: NeedActions;
  onClose(): void;
  onFinishInTerminal(): void;
}

/** An agent's prompt over the window, when its terminal would not show it. */
export function InputDialog({ agentName, need, more, actions, onClose, onFinishInTerminal }: InputDialogProps) {
  return (
    <Modal label={agentName} onClose={onClose}>
      <DialogHead title={agentName} onClose={onClose}>
        {more > 0 && <span className="pill ask">+{more} waiting</span>}
      </DialogHead>
      <div className="dialog-body">
        <NeedPanel need={need} actions={actions} onFinishInTerminal={onFinishInTerminal} />
      </div>
    </Modal>
  );
}
