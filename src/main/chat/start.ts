import type { Records } from "../agents/records";
import type { Services } from "../agents/services";
import type { Frame } from "../app/start";
import { slug } from "../git/worktrees";
import { providerOf } from "../providers/registry";
import { attachmentsFolder } from "./attachments";
import { chatFollower } from "./follower";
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
  dispatch.handle(chatRequests({ home, chats, byId: records.byId, providerOf, projectKey: slug }));
  return { chats };
}
