// A hook of the person's own may refuse what they say. The program then puts it back into its input box, where the next
// message would take its place, and no event tells.
import type { AgentProvider } from "../../providers/provider";
import type { Stint } from "../program/stint";

/** Moves a refused message from the program's box to the person's. */
export function takeRefusedBack(stint: Stint, { screen: ui }: Pick<AgentProvider, "screen">): void {
  const { said } = stint;
  // After a stop or a rewind it stands there, too, and in the terminal they may write the same again.
  const isBack = () =>
    said !== undefined &&
    !stint.interrupt &&
    !stint.rewind &&
    !stint.draft &&
    ui.inputReady(stint.screen()) &&
    ui.holdsText(stint.screen(), said.text);
  if (!said || !isBack()) return;
  stint.said = undefined;
  stint.keyboard
    .take(async (io) => {
      if (!isBack() || !(await ui.clearBox(io))) return;
      // It began no turn.
      stint.submitted = stint.submitted.filter((text) => text !== said.text);
      said.giveBack([said.text], "refused");
    })
    .catch(() => {});
}
