import type { Asker } from "../../../bridge/table";
import type { AgentRecord } from "../../../shared/agents";
import { together } from "../../../shared/queue";
import type { AgentsParts } from "../deps";
import type { GiveBack } from "./said";

/** For what no window asked for just now: whichever shows the project gets it. */
export const NO_WINDOW: Asker = { id: "" };

/** All windows learn that the messages are gone; their text goes back to the message box of the one that asked. */
export const toMessageBox =
  ({ push, unsent }: Pick<AgentsParts, "push" | "unsent">, asker: Asker, record: AgentRecord): GiveBack =>
  (texts, reason) => {
    for (const text of texts) push("chat-unsaid", record.id, text, reason);
    unsent.giveBack(asker, record, together(texts), reason);
  };
