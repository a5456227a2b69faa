/*
 * Puts one agent's need into a modal: a head that says whose it is and how many more wait, and a
 * NeedPanel that takes the answer. The panel is keyed by the need, so the next one starts with
 * fresh state while the dialog itself stays open.
 */
import { useState } from "react";
import { GuardedModal } from "../guard/GuardedModal";
import { type Need, type NeedActions, needKey, needTitle } from "../state/needs";
import { DialogHead } from "../ui/Modal";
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
  // Written by the panel while questions are answered, for example "2 OF 3". It outlives the
  // panel, so the head shows it for questions only; a plan that follows would otherwise carry the
  // old count.
  const [progress, setProgress] = useState("");
  return (
    <GuardedModal label={`${agentName}: ${needTitle(need)}`} className="input-dialog" onClose={onClose}>
      <DialogHead title={agentName} onClose={onClose}>
        <span className="pill as-words ask">{needTitle(need)}</span>
        {need.kind === "question" && progress && <span className="note as-words">{progress}</span>}
        {more > 0 && <span className="pill ask">+{more} waiting</span>}
      </DialogHead>
      <NeedPanel
        key={needKey(need)}
        need={need}
        actions={actions}
        onFinishInTerminal={onFinishInTerminal}
        hint="Esc closes this box; the agent keeps waiting."
        onProgress={setProgress}
      />
    </GuardedModal>
  );
}
