import type { Records } from "../agents/records";
import type { Services } from "../agents/services";
import type { Frame } from "../app/start";
import { providerOf } from "../providers/registry";
import { attachmentsFolder } from "./attachments";
import { chatFollower } from "./follower";
import { projectMemory } from "./memory";
import { chatRequests } from "./requests";

/** The agents' conversations, and what belongs to them. */
export function startChats(app: Frame & { records: Records; services: Services }) {
  const { home, push, records, services, dispatch } = app;
  const chats = chatFollower({
    follow: (agent, onItems) => providerOf(agent).transcript.follow(agent, onItems),
    byId: records.byId,
    push,
  });
  services.addToLaunch(() => ({ folders: [attachmentsFolder(home)] }));
  const memory = projectMemory(home);
  dispatch.handle(chatRequests({ home, chats, memory, byId: records.byId }));
  return { chats, memory };
}
