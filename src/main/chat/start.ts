import { join } from "node:path";
import type { Records } from "../agents/records";
import type { Services } from "../agents/services";
import type { Frame } from "../app/start";
import { providerOf } from "../providers/registry";
import { attachmentsFolder } from "./attachments";
import { chatFollower } from "./follower";
import { projectMemory } from "./memory";
import { chatRequests } from "./requests";
import { createUnsent } from "./unsent";

/** The agents' conversations, and what belongs to them. */
export function startChats(app: Frame & { records: Records; services: Services }) {
  const { home, push, records, services, dispatch, windows } = app;
  const chats = chatFollower({
    follow: (agent, onItems) => providerOf(agent).transcript.follow(agent, onItems),
    byId: records.byId,
    push,
  });
  services.addToLaunch(() => ({ folders: [attachmentsFolder(home)] }));
  const memory = projectMemory(home);
  const unsent = createUnsent(join(home, "unsent.json"), (window) => windows.withId(window) !== undefined);
  services.on("removed", unsent.forget);
  dispatch.handle(chatRequests({ home, chats, memory, unsent, byId: records.byId }));
  return { chats, memory };
}
