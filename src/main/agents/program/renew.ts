import { randomUUID } from "node:crypto";
import { steadyNow } from "../../base/clock";
import type { Agent } from "../agent";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import type { Undelivered } from "../talk/undelivered";
import type { Launcher } from "./launch";

/** Ends the agent's program for a new conversation. Whatever was meant for the old one stays behind. */
export const createRenew =
  (
    { chats, mailbox }: Pick<AgentsParts, "chats" | "mailbox">,
    roster: Roster,
    launcher: Launcher,
    undelivered: Undelivered,
  ) =>
  async (agent: Agent): Promise<void> => {
    // First of all: its last reports still name the old conversation.
    await launcher.stop(agent);
    // Found later, what was left in the program's queue would be said to the next one.
    await undelivered.collect(agent);
    agent.journal.tell({ fate: "renewed" });
    mailbox.conversationRenewed(agent.record.id);
    agent.renewedAt = steadyNow();
    agent.turn.stats = undefined;
    agent.turn.sticky = {};
    roster.change(agent, {
      sessionId: randomUUID(),
      started: false,
      planLines: undefined,
      atWork: undefined,
      timetable: undefined,
    });
    chats.follow(agent.record, false);
  };
