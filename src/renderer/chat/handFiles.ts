import { select } from "../state/agentActions";
import { needsOf } from "../state/held";
import { showPanel, showView, useLayout } from "../state/layout";
import { activityOf } from "../state/world";
import { mentionInTerminal } from "../ui/handOver";
import { toast } from "../ui/toasts";
import { chatOf } from "./agentChats";
import { attachFiles } from "./composer/attach";

/** Files dropped on an agent's figure go to where the person writes to it, and they finish the message. */
export function handFiles(id: string | null, files: readonly File[]): void {
  if (!id || !files.length) {
    toast("Drop files right onto an agent to hand them over.");
    return;
  }
  // A terminal that sleeps or asks something would swallow them.
  const inTerminal = useLayout.getState().home === "terminal" && activityOf(id) !== "asleep" && !needsOf(id).length;
  select(id);
  showPanel();
  if (inTerminal) void mentionInTerminal(id, files);
  else {
    showView("chat");
    attachFiles(id, chatOf(id).box, files, toast);
  }
}
