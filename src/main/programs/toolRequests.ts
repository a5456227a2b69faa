// An agent's program lists its own MCP servers and plugins, and changes them.
import type { Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import { isRecord } from "../../shared/clean";
import { Refusal } from "../../shared/refusal";
import { resolveCommand } from "../base/command";
import { RunFailure, run } from "../base/run";
import type { AgentProvider, Environment } from "../providers/provider";

interface ToolRequestsDeps {
  agentOf(id: string): AgentRecord | undefined;
  providerOf(agent: AgentRecord): AgentProvider;
  binFor(provider: AgentProvider): string;
  environment(): Promise<Environment>;
}

const LIST = { timeoutMs: 45_000, maxBytes: 8 * 1024 * 1024 };
/**
 * Sets no `maxBytes`, so `run` is left to its own limit, while a listing may bring up to 8 MiB.
 */
const CHANGE = { timeoutMs: 60_000 };

export function toolRequests({ agentOf, providerOf, binFor, environment }: ToolRequestsDeps): Handlers {
  // The id arrives unchecked from a window, so it is made a string before the lookup.
  function known(id: unknown): AgentRecord {
    const agent = agentOf(String(id));
    if (!agent) throw new Refusal("Unknown agent.");
    return agent;
  }

  // Runs the agent's own program in the agent's folder and rejects when the run fails. Each
  // handler deals with that in its own way: listing keeps what was printed, changing turns it into
  // a refusal.
  async function ask(agent: AgentRecord, args: string[], limits: { timeoutMs: number; maxBytes?: number }) {
    const { file, prefix } = resolveCommand(binFor(providerOf(agent)));
    const { stdout } = await run(file, [...prefix, ...args], { ...limits, cwd: agent.cwd, env: await environment() });
    return stdout;
  }

  return {
    "list-tools": async (_asker, id) => {
      const agent = known(id);
      const { tools } = providerOf(agent);
      // Servers that don't answer may make the program fail after it has listed them.
      const listed = ({ servers, plugins }: { servers: string[]; plugins: string[] }) =>
        [servers, plugins].map((args) => ask(agent, args, LIST).catch((error) => printed(error)));
      // Both commands run at once, and each failure has become text by now, so one that fails
      // doesn't cost the other its output. The order matters: servers first, plugins second.
      const [servers = "", plugins = ""] = await Promise.all(listed(tools.list));
      return tools.parse(servers, plugins);
    },
    "manage-tools": async (_asker, id, action) => {
      const agent = known(id);
      const { tools } = providerOf(agent);
      // Stands outside the `try`, so an error about the action itself reaches the window as it was
      // thrown.
      const args = tools.manage(isRecord(action) ? action : {});
      try {
        return (await ask(agent, args, CHANGE)).trim();
      } catch (error) {
        const { stderr, stdout, message } = error as RunFailure;
        // The first text that isn't blank wins. With an empty stderr and a stdout of "No such
        // server\nUsage", the person reads "No such server". An error of another kind has no
        // stderr or stdout, and its message is used.
        throw new Refusal([stderr, stdout, message].map(firstLine).find(Boolean) ?? "");
      }
    },
  };
}

const printed = (error: unknown): string => (error instanceof RunFailure ? error.stdout : "");

/**
 * Trimming comes first, or output that begins with an empty line would give nothing.
 */
const firstLine = (text = ""): string => text.trim().split("\n", 1)[0]!;
