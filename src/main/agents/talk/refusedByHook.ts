// A hook of the person's own may refuse their message. The program then puts it back into its input box, where the next
// message would replace it, and no event tells.
import type { AgentProvider } from "../../providers/provider";
import type { Stint } from "../program/stint";
import { refusableMessage } from "./said";

/** Moves a refused message from the program's input box to the person's message box. */
export function giveBackRefused(stint: Stint, { screen: ui }: Pick<AgentProvider, "screen">): void {
  /** A message also stands there after a stop or a rewind, or if the person writes it in the terminal. */
  const findRefused = () => {
    const message = refusableMessage(stint.journal.said);
    const mayBeRefused =
      message && !stint.interrupt && !stint.rewind && !stint.mayHoldDraft && ui.inputReady(stint.screen());
    return mayBeRefused && ui.holdsText(stint.screen(), message.text) ? message : undefined;
  };
  if (!findRefused()) return;
  stint.keyboard
    .take(async (io) => {
      const message = findRefused();
      if (!message || !(await ui.clearBox(io))) return;
      stint.journal.tell({ fate: "returned", texts: [message.text] });
      message.giveBack([message.text], "refused");
    })
    .catch(() => {});
}
