/*
 * Builds the options that the office's server answers from, out of the app's agents, mailbox and
 * memory. It then starts the server and ties it to the app's end, the launch of agents and the
 * window's requests. The options stay open after that: `offer` adds members to the very object
 * that the server and the tools were given.
 */
import { isColleague } from "../../shared/crew";
import { doing } from "../agents/agent";
import type { With } from "../made";
import { providerOf, providers } from "../providers/registry";
import { officeTools } from "./agentTools";
import { officeLaunch } from "./launch";
import { startMcpServer } from "./mcpServer";
import type { McpServerOptions, Office } from "./options";
import { officeRequests } from "./requests";

type Needs = With<"agents" | "memory" | "records" | "services" | "environment" | "programPath">;

/** The door through which agents reach the app. */
export async function startOffice(app: Needs): Promise<{ office: Office }> {
  const { agents, memory, records, services, quit } = app;
  const { byId, mailbox } = agents;
  const options: McpServerOptions = {
    agentForToken: agents.forToken,
    onToolsListed: agents.knowsOffice,
    plansFirst(callerId) {
      const caller = byId(callerId);
      return caller !== undefined && agents.modeOf(callerId) === providerOf(caller).autonomy.plan;
    },
    // The caller is in its own list even when it isn't a colleague.
    listAgents: (callerId) =>
      records
        .all()
        .filter((agent) => agent.id === callerId || isColleague(agent))
        .map(({ id, name, branch }) => {
          const turn = agents.turnOf(id);
          return { name, activity: turn ? doing(turn) : "offline", branch, you: id === callerId };
        }),
    send: (fromId, toName, message, expectsReply) => mailbox.send(fromId, toName, message, { expectsReply }),
    broadcast(fromId, message, expectsReply) {
      const { id, rows } = mailbox.broadcast(fromId, message, { expectsReply });
      return { id, results: rows.map(({ name, status, reason }) => ({ name, status, reason })) };
    },
    remember(callerId, text) {
      const caller = byId(callerId);
      // Filed under the caller's `repoPath`, by which `recall` searches too, so agents with the
      // same path share their notes.
      if (caller) memory.remember(caller.repoPath, text, caller.name);
    },
    recall(callerId, query) {
      const caller = byId(callerId);
      return caller ? memory.recall(caller.repoPath, query) : [];
    },
  };
  // Made once for both the server and the launch, so what an agent may use without asking is read
  // from the tools that are served.
  const tools = officeTools(options);
  const server = await startMcpServer(options, tools);
  quit.onEnd(server.close);
  services.answer({ officeUrl: () => server.url });
  services.addToLaunch(officeLaunch(app.environment.whole, tools));
  app.dispatch.handle(officeRequests({ providers: providers(), byId, providerOf, binFor: app.programPath }));

  return {
    office: {
      offer(members) {
        // All names are checked before any is assigned, so a refused offer changes nothing.
        for (const name of Object.keys(members)) {
          if (name in options) throw new Error(`${name} is offered twice.`);
        }
        Object.assign(options, members);
      },
    },
  };
}
