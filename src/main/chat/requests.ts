/*
 * Answers the windows' requests about chats, unsent text, project notes and attachments by passing
 * them on to the stores it is given. A window sends an agent's id, and the record behind it
 * decides which project's notes or which folder is meant. Adding a note and saving an attachment
 * refuse an id without a record; listing notes then gives an empty list, and forgetting one does
 * nothing.
 */
import { join } from "node:path";
import type { Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import { Refusal } from "../../shared/refusal";
import { undeliveredIn } from "../../shared/said";
import { dropCopy, saveAttachment } from "./attachments";
import type { ChatFollower } from "./follower";
import type { ProjectMemory } from "./memory";
import type { UnsentStore } from "./unsent";

interface ChatRequestsDeps {
  /** The app's home folder. */
  home: string;
  chats: ChatFollower;
  memory: ProjectMemory;
  unsent: UnsentStore;
  /** By the path of a copy: the person's file that it was made of. */
  byId(id: string): AgentRecord | undefined;
}

/** What agents said, and what they know together. */
export function chatRequests({ home, chats, memory, unsent, byId }: ChatRequestsDeps): Handlers {
  const known = (id: string) => {
    const agent = byId(id);
    if (!agent) throw new Refusal("Unknown agent.");
    return agent;
  };

  return {
    "chat:get": (_, id) => {
      // A program that doesn't run has no queue.
      const { said, queueSince = Date.now() } = byId(id) ?? {};
      // `visit` also starts the reading, so the first answer may have `loading` set and no items;
      // a "chat-reset" is pushed when that read ends.
      return { ...chats.visit(id), undelivered: undeliveredIn(said).map(({ text }) => text), queueSince };
    },
    "chat:earlier": (_, id) => chats.earlier(id),

    "unsent:keep": (asker, id, { boxed, leaving }) => {
      if (byId(id)) unsent.keep(asker.id, id, { boxed, leaving });
    },
    "unsent:take": (asker) => unsent.take(asker.id),
    "unsent:back": (_, id) => unsent.isBack(id),

    "memory:list": (_, id) => {
      const agent = byId(id);
      // Newest first for the window. `reverse` changes the array itself, which is fine for one
      // that `all` has just built from the file.
      return agent ? memory.all(agent.repoPath).reverse() : [];
    },
    "memory:add": (_, id, text) => memory.remember(known(id).repoPath, text, "you"),
    "memory:forget": (_, id, entryId) => {
      const agent = byId(id);
      if (agent) memory.forget(agent.repoPath, entryId);
    },

    "attach-save": (_, id, name, bytes, mime, instead, of) => {
      // What a window sends isn't held to the declared types at run time, and the size limit
      // relies on `length` being the number of bytes.
      if (!(bytes instanceof Uint8Array)) throw new TypeError("An attachment comes as bytes.");
      const root = join(home, "attachments");
      const path = saveAttachment(root, known(id).id, String(name ?? ""), bytes, mime, String(of ?? ""));
      // Only after the new copy is written: `dropCopy` finds out by its folder whether the old one
      // is the app's, and deletes the new one again if the old can't go.
      if (instead) dropCopy(String(instead), path);
      return path;
    },
  };
}
