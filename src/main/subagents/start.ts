/*
 * Connects subagents to the rest of the app: it gives them the means to create, launch, message
 * and stop agents, and answers the windows' requests about them. Ended turns and changed modes
 * come in as events, while timers drive the regular tick and the clearing of old ones.
 */
import { setTimeout as pause } from "node:timers/promises";
import { modelOf } from "../../shared/models";
import { arrival } from "../agents/crew/family";
import { quietly } from "../base/saving";
import { every } from "../base/timers";
import type { With } from "../made";
import { providerOf, providers } from "../providers/registry";
import { createSubagent, subagentMode } from "./create";
import { subagentRequests } from "./requests";
import { staleSubagents } from "./rules";
import { createSubagents } from "./subagents";

/** Agents that other agents start, and what the windows see of them. */
export function startSubagents(app: With<"agents" | "office" | "records" | "services" | "lastRun" | "detect">): void {
  const { agents, records, services, lastRun, detect, office, prefs, push, quit, dispatch } = app;
  const subagents = createSubagents({
    agents: records.all,
    create: (parent, request, id) => createSubagent(parent, request, id, { agents, providers: providers(), detect }),
    async launch({ id }) {
      await agents.launch(id).catch(async (error) => {
        // Nothing was done on its branch yet.
        await agents.remove(id, "discard", true);
        // Thrown on after the removal, so that the caller still learns that the launch failed.
        throw error;
      });
    },
    deliver: (parent, child, text) => agents.mailbox.send(parent.id, child.name, text, { expectsReply: false }),
    items: (child) => providerOf(child).transcript.readAll(child),
    turnOf: agents.turnOf,
    ranUntil: (id) => (lastRun.ids.includes(id) ? lastRun.at : undefined),
    stop: agents.sleep,
    limits: () => prefs.get().subagents,
    // The model its stats report goes first; before there is one, the label of the model chosen
    // for it is shown.
    modelOf: (child) =>
      agents.statsOf(child.id)?.model ?? modelOf(providerOf(child).models, child.options?.model)?.label,
    announce(what, parent, child) {
      const left = { agentId: parent.id, sessionId: parent.sessionId, subagentId: child.id };
      push("agent-event", what === "start" ? arrival(parent, child) : { type: "subagent-stop", ...left });
    },
    save: () => quietly(records.persist),
  });
  office.offer({ subagents });
  // Nobody waits for this listener, so a failure has to be caught here.
  services.on("turnEnded", (agent) => {
    if (agent.parent) subagents.turnEnded(agent).catch((error) => console.error("subagents:", error));
  });
  // They go on as ones would that were started now.
  services.on("modeChosen", (parent) => {
    const mode = agents.modeOf(parent.id);
    // Only direct children whose task hasn't ended follow the parent. One without a branch of its
    // own shares a folder, so it stays in plan mode whatever the parent chose.
    for (const child of records.all().filter((agent) => agent.parent === parent.id && !agent.taskEnd))
      agents.leadMode(child.id, subagentMode(providerOf(child), child.branch !== null, providerOf(parent), mode));
  });
  dispatch.handle(
    subagentRequests({
      subagents,
      byId: records.byId,
      providerOf,
      stopOwn: agents.stopSubagents,
      waits: agents.attention.waits,
    }),
  );

  const clearOld = () => {
    // Having a turn counts as running. One that ended over an hour ago still stays while it or one
    // below it runs.
    const old = staleSubagents(records.all(), (id) => agents.turnOf(id) !== undefined, Date.now());
    // One with work that isn't committed stays, and is tried again.
    return Promise.all(old.map(({ id }) => agents.remove(id).catch(() => {})));
  };
  quit.onEnd(every(2_000, "subagents.tick", subagents.tick));
  quit.onEnd(every(60_000, "clearOld", clearOld));
  // The first clearing comes after five seconds instead of a minute, and its timer alone doesn't
  // keep the process alive.
  void pause(5_000, undefined, { ref: false }).then(clearOld);
  // An answer given a moment ago is still kept.
  quit.onEnd(subagents.tick);
}
