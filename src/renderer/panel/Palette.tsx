import type { RemoteState } from "../../shared/events";
import { Modal } from "../ui/Modal";

interface PaletteProps {
  agentId: string;
  agentName: string;
  /** Only for a program that can be steered from a phone. */
  remote?: RemoteState;
  onClose(): void;
  onRun(name: string, args: string): Promise<void>;
}

/** The commands of one agent's program. */
export function Palette({ agentName, onClose }: PaletteProps) {
  return (
    <Modal label={`Commands for ${agentName}`} onClose={onClose}>
      <p className="dialog-body">The command palette isn't built yet.</p>
    </Modal>
  );
}
