import { appendFileSync } from "node:fs";
import { join } from "node:path";
import type { Asker, Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import { Refusal } from "../../shared/refusal";
import { type AskablePage, popUpMenu, revealItem } from "../app/menus";
import { fileFor, revealTarget } from "../files/requests";
import type { AgentProvider } from "../providers/provider";
import { saveAttachment } from "./attachments";
import type { ChatFollower } from "./follower";
import { forget, loadMemory, memoryFile, remember } from "./memory";
import { fileImage, readImage } from "./pictures";

export interface ChatRequestsDeps {
  /** The app's home folder. */
  home: string;
  chats: ChatFollower;
  byId(id: string): AgentRecord | undefined;
  providerOf(agent: AgentRecord): Pick<AgentProvider, "transcript">;
  pageOf(asker: Asker): AskablePage | undefined;
  showInFolder(path: string): Promise<void>;
  /** A development build that logs to this file what it would have shown. */
  revealLog?: string;
}

/** What agents said, know together, and name in their words. */
export function chatRequests(deps: ChatRequestsDeps): Handlers {
  const { home, chats, byId, providerOf, showInFolder, revealLog } = deps;
  const folderOf = (id: string) => byId(id)?.cwd;
  const memoryOf = ({ repoPath }: AgentRecord) => memoryFile(home, repoPath);
  const known = (id: string) => {
    const agent = byId(id);
    if (!agent) throw new Refusal("Unknown agent.");
    return agent;
  };

  return {
    "chat:get": (_, id) => {
      // A program that doesn't run has no queue.
      const { unheard, queueSince = Date.now() } = byId(id) ?? {};
      return { ...chats.visit(id), unheard, queueSince };
    },
    "chat:earlier": (_, id) => chats.earlier(id),

    "subagents:list": async (_, id) => {
      const agent = byId(id);
      return agent ? providerOf(agent).transcript.subagents(agent) : [];
    },
    "subagents:chat": async (_, id, subagentId) => {
      const agent = byId(id);
      return (agent && (await providerOf(agent).transcript.subagentConversation?.(agent, String(subagentId)))) ?? [];
    },

    "memory:list": (_, id) => {
      const agent = byId(id);
      return agent ? loadMemory(memoryOf(agent)).reverse() : [];
    },
    "memory:add": (_, id, text) => remember(memoryOf(known(id)), text, "you"),
    "memory:forget": (_, id, entryId) => {
      const agent = byId(id);
      if (agent) forget(memoryOf(agent), entryId);
    },

    "attach-save": (_, id, name, bytes, mime) => {
      if (!(bytes instanceof Uint8Array)) throw new TypeError("An attachment comes as bytes.");
      return saveAttachment(join(home, "attachments"), known(id).id, String(name ?? ""), bytes, mime);
    },
    "read-image": async (_, id, path) => {
      const folder = folderOf(id);
      return folder === undefined ? "" : readImage(folder, String(path));
    },
    "file:image": (_, id, path) => fileImage(fileFor(folderOf, id, path)),
    "reveal:menu": (asker, id, path) => {
      const target = revealTarget(folderOf, id, path);
      if (!target) return false;
      if (revealLog) {
        appendFileSync(revealLog, `menu ${target.path}\n`);
        return true;
      }
      const page = deps.pageOf(asker);
      if (!page) return false;
      popUpMenu(page, [revealItem(target.path, showInFolder)]).catch((error) => console.error("menu:", error));
      return true;
    },
  };
}
