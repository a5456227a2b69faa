/*
 * Puts the chat's parts together and ties them to the rest of the app. Items from a provider's
 * transcript go to the follower first and are then searched for choices that belong in the agent's
 * record. Prompts get notes about attached copies and about files that didn't come along, and
 * unsent text is checked against the conversations the agents had at the start. The request
 * handlers come last, as they need the follower, the memory and the unsent store.
 */
import { join } from "node:path";
import type { AgentRecord } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import { undeliveredIn } from "../../shared/said";
import { unspaced } from "../../shared/words";
import type { Records } from "../agents/crew/records";
import type { Services } from "../agents/services";
import { conversationHas } from "../agents/talk/inConversation";
import { conversationsOf, withoutTakenBack } from "../agents/talk/undelivered";
import type { Frame } from "../app/start";
import { quietly } from "../base/saving";
import { providerOf } from "../providers/registry";
import { attachmentsFolder, originalsIn, unreadIn } from "./attachments";
import { chatFollower } from "./follower";
import { projectMemory } from "./memory";
import { chatRequests } from "./requests";
import { createUnsent } from "./unsent";

/** The agents' conversations, and what belongs to them. */
export function startChats(app: Frame & { records: Records; services: Services }) {
  const { home, push, records, services, dispatch, windows } = app;
  // Time of the newest item seen when a choice was last taken over. The key is the record itself,
  // so an entry goes when its record does.
  const choicesAt = new WeakMap<AgentRecord, number>();
  /**
   * What the person chose by a command while its program runs holds for the next one, too. Each choice counts once: after
   * a rewind, only older ones are left in the conversation.
   */
  function keepChoices(agent: AgentRecord, items: readonly ChatItem[]) {
    // Without a `queueSince` nothing is late enough to count.
    const { queueSince = Number.POSITIVE_INFINITY } = agent;
    // With `queueSince` 100 and a choice taken at 120, a rewind that gives the items up to 110
    // again changes nothing; a command at 130 counts.
    const fresh = items.filter(({ at }) => at >= queueSince && at > (choicesAt.get(agent) ?? 0));
    const chosen = providerOf(agent).transcript.chosenIn(fresh);
    if (Object.keys(chosen).length === 0) return;
    choicesAt.set(agent, fresh.at(-1)!.at);
    // Options that weren't chosen anew stay as they are.
    agent.options = { ...agent.options, ...chosen };
    quietly(records.persist);
    push("agents");
  }
  const chats = chatFollower({
    follow: (agent, onItems) =>
      providerOf(agent).transcript.follow(agent, (items, replace) => {
        onItems(items, replace);
        keepChoices(agent, items);
      }),
    byId: records.byId,
    push,
  });
  // `attachmentsFolder` also creates the folder, so it is there when a program is told of it.
  services.addToLaunch(() => ({ folders: [attachmentsFolder(home)] }));
  services.addToPrompt((_, prompt) => originalsIn(prompt, attachmentsFolder(home)));
  // Relative paths in a prompt are looked up from the agent's working folder.
  services.addToPrompt((id, prompt) => unreadIn(prompt, records.byId(id)?.cwd ?? home));
  const memory = projectMemory(home, () => push("memory"));
  /** As the last program left them: the agents forget those before a "/clear". */
  const talks = new Map(records.all().map((record) => [record.id, conversationsOf(record)]));
  const unsent = createUnsent({
    file: join(home, "unsent.json"),
    isOpen: (window) => windows.withId(window) !== undefined,
    windowFor: (asker, project) => windows.withId(asker.id) ?? windows.showing(project),
    // Whether a text has reached the agent: it is either still listed as undelivered in its record
    // or found in one of the conversations in `talks`. An agent hired after the start has none
    // there.
    async arrived(id, text, at) {
      const agent = records.byId(id);
      if (!agent) return false;
      // Its next program is told that anyway.
      if (undeliveredIn(agent.said).some((one) => unspaced(one.text) === unspaced(text))) return true;
      const { transcript } = providerOf(agent);
      // An older session is read through a copy of the record with its `sessionId` put in, so the
      // agent's own stays untouched.
      const items = (talks.get(id) ?? []).map((sessionId) => transcript.readAll({ ...agent, sessionId }));
      return conversationHas(withoutTakenBack((await Promise.all(items)).flat()), text, at);
    },
  });
  services.on("removed", unsent.forget);
  dispatch.handle(chatRequests({ home, chats, memory, unsent, byId: records.byId }));
  return { chats, memory, unsent };
}
