/*
 * Answers the request to save a conversation as a Markdown file under the home folder. It looks up
 * the agent and its chat items, has sessionNotes turn them into text, writes that and returns the
 * path. A refusal comes before anything is written.
 */
import { join } from "node:path";
import type { Handlers } from "../../bridge/table";
import { type ChatItem, NOTHING_SAID } from "../../shared/chat";
import { Refusal } from "../../shared/refusal";
import type { Agents } from "../agents";
import { writeWhole } from "../base/files";
import { sessionNotes } from "./sessionNotes";

interface SessionRequestsDeps {
  /** The app's home folder. */
  home: string;
  /** No window is shown, and no file manager either. */
  hidden: boolean;
  chats: { itemsOf(id: string): readonly ChatItem[] };
  agents: Pick<Agents, "byId" | "statsOf">;
  /** Names the project's files in the home folder. */
  projectKey(repoPath: string): string;
  showInFolder(path: string): Promise<void>;
}

export function sessionRequests({
  home,
  hidden,
  chats,
  agents,
  projectKey,
  showInFolder,
}: SessionRequestsDeps): Handlers {
  return {
    "notes:save": (_, id) => {
      const agent = agents.byId(id);
      const items = chats.itemsOf(id);
      if (!agent || items.length === 0) {
        throw new Refusal(NOTHING_SAID);
      }
      const { name, branch, sessionId, repoPath } = agent;
      const day = new Date().toISOString().slice(0, 10);
      // The day is the UTC one. Saving the same session again on that day gives the same path, as
      // long as the agent keeps its name.
      const file = join(home, "notes", projectKey(repoPath), `${day}-${name}-${sessionId.slice(0, 6)}.md`);
      writeWhole(file, sessionNotes(items, { name, branch, cost: agents.statsOf(id)?.costUsd }));
      // Not awaited: the path is returned even if the folder can't be shown, and that failure is
      // only logged.
      if (!hidden) showInFolder(file).catch((error) => console.error("notes:", error));
      return file;
    },
  };
}
