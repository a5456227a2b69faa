// What the office adds to the launch of every agent.
import { TOOL } from "../../shared/mcp/office";
import type { LaunchAddition } from "../agents/services";
import type { Environment } from "../providers/provider";
import type { ToolsFor } from "./options";
import { allowed } from "./tool";

const MEMORY_HINT = `This project keeps shared notes for every agent. Near the start of a task, call the quillmoor ${TOOL.recall} tool with a few words about it. When you learn something a future agent should know (how to run the tests, a decision and why, a trap), save it with the ${TOOL.remember} tool. Keep notes short; never save secrets.`;
const DESCRIBE_HINT =
  "Whenever you run a shell command, fill in the Bash tool's description with a short plain-language summary of what it does (for example 'Run the unit tests' or 'List files changed on this branch'). The chat shows it as the command's title.";

export const officeLaunch =
  (environment: () => Promise<Environment>, tools: ToolsFor): LaunchAddition =>
  async ({ id }, { office }) => ({
    env: pastProxy(await environment()),
    ...(office && {
      opening: `${MEMORY_HINT}\n\n${DESCRIBE_HINT}`,
      allowTools: Object.entries(tools(id)).flatMap(([name, { asks }]) => (asks ? [] : allowed(name))),
    }),
  });

/** Else a web proxy of the person's would get the calls to the office, with the token, and the agent no tools. */
export function pastProxy({ NO_PROXY = "", no_proxy = "" }: Environment): Environment {
  const hosts = new Set([...`${NO_PROXY},${no_proxy}`.split(/[\s,]+/).filter(Boolean), "127.0.0.1"]);
  // All hosts are a sign of their own, which counts only alone.
  const list = hosts.has("*") ? "*" : [...hosts].join(",");
  return { NO_PROXY: list, no_proxy: list };
}
