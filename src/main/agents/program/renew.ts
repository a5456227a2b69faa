import { randomUUID } from "node:crypto";
import { steadyNow } from "../../base/clock";
import type { Agent } from "../agent";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import type { Undelivered } from "../talk/undelivered";
import type { Launcher } from "./launch";

/** Ends the agent's program for a new conversation. Messages that were meant for the old one are dropped. */
export const createRenew =
  (
    { chats, mailbox }: Pick<AgentsParts, "chats" | "mailbox">,
    roster: Roster,
    launcher: Launcher,
    undelivered: Undelivered,
  ) =>
  async (agent: Agent): Promise<void> => {
    // First of all: the program's last reports still name the old conversation.
    await launcher.stop(agent);
    // Collected later, undelivered messages would go to the next program.
    await undelivered.collect(agent);
    agent.journal.tell({ fate: "renewed" });
    mailbox.conversationRenewed(agent.record.id);
    agent.renewedAt = steadyNow();
    agent.turn.stats = undefined;
    roster.change(agent, {
      sessionId: randomUUID(),
      started: false,
      planLines: undefined,
      atWork: undefined,
      wakesUntil: undefined,
      waitsOutLimit: undefined,
    });
    chats.follow(agent.record, false);
  };
