// A hook of the person's own may refuse what they say. The program then puts it back into its input box, where the next
// message would take its place, and no event tells.
import type { AgentProvider } from "../../providers/provider";
import type { Stint } from "../program/stint";
import { refusableMessage } from "./said";

/** Moves a refused message from the program's box to the person's. */
export function giveBackRefused(stint: Stint, { screen: ui }: Pick<AgentProvider, "screen">): void {
  /** After a stop or a rewind it stands there, too, and in the terminal they may write the same again. */
  const findRefused = () => {
    const said = refusableMessage(stint.journal.said);
    const mayBe = said && !stint.interrupt && !stint.rewind && !stint.mayHoldDraft && ui.inputReady(stint.screen());
    return mayBe && ui.holdsText(stint.screen(), said.text) ? said : undefined;
  };
  if (!findRefused()) return;
  stint.keyboard
    .take(async (io) => {
      const said = findRefused();
      if (!said || !(await ui.clearBox(io))) return;
      stint.journal.tell({ fate: "returned", texts: [said.text] });
      said.giveBack([said.text], "refused");
    })
    .catch(() => {});
}
