// What the person wrote in an agent's folder and hasn't saved or committed yet is kept elsewhere than in this page.
import type { UnsavedEdit } from "../../shared/code";
import { keepTyped } from "../ui/keepTyped";
import { qm } from "../ui/qm";

/** `edit` is null once it was saved or given up: kept on, it would come back in a window that is opened later. */
export const keepUnsaved = (agentId: string, path: string, edit: () => UnsavedEdit | null): void =>
  keepTyped(`${agentId}/${path}`, () => qm.code.keepUnsaved(agentId, path, edit()));
