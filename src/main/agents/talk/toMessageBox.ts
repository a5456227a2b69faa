import type { Asker } from "../../../bridge/table";
import type { AgentRecord } from "../../../shared/agents";
import { together } from "../../../shared/queue";
import type { AgentsParts } from "../deps";
import type { GiveBack } from "./said";

/** Asks for no window: whichever shows the project gets the text. */
export const NO_WINDOW: Asker = { id: "" };

/** Gives messages back to the window that asked. All windows learn that the agent doesn't have them. */
export const toMessageBox =
  ({ push, unsent }: Pick<AgentsParts, "push" | "unsent">, asker: Asker, record: AgentRecord): GiveBack =>
  (texts, reason) => {
    for (const text of texts) push("chat-unsaid", record.id, text, reason);
    unsent.giveBack(asker, record, together(texts), reason);
  };
