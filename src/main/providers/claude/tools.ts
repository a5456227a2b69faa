// Claude Code's own lists of MCP servers and plugins, and its commands that change them.
import { isRecord } from "../../../shared/clean";
import type { ProgramTools } from "../../../shared/mcp/manage";
import { Refusal } from "../../../shared/refusal";
import { maskLine } from "../mcp/secretArgs";
import type { ToolManager } from "../provider";

type Health = ProgramTools["mcp"][number]["health"];

/** The mark that follows a server. */
const HEALTH: Record<string, Health> = {
  "✔": "ok",
  "!": "attention",
  "⚠": "attention",
  // Not approved yet; the folder isn't trusted.
  "⏸": "attention",
  "-": "attention",
  "✗": "failed",
  "✘": "failed",
};
const SERVER = /^(.+?): (.+) - ([✔!⚠⏸✗✘-])\ufe0f? ?(.*)$/u;

const parseMcpList = (output: string): ProgramTools["mcp"] =>
  output.split("\n").flatMap((line) => {
    const [, name = "", target = "", mark = "", status = ""] = SERVER.exec(line.trim()) ?? [];
    // The program prints addresses and arguments with their passwords and keys.
    return name ? { name, target: maskLine(target), health: HEALTH[mark]!, status } : [];
  });

const word = (value: unknown) => (typeof value === "string" ? value : "");

function parsePlugins(json: string): ProgramTools["plugins"] {
  let list: unknown;
  try {
    list = JSON.parse(json);
  } catch {
    return [];
  }
  if (!Array.isArray(list)) return [];
  return list.filter(isRecord).map(({ id, version, scope, enabled }) => ({
    id: word(id),
    version: word(version),
    scope: word(scope),
    enabled: Boolean(enabled),
  }));
}

/** No name can be taken for an option. */
const NAME = /^[A-Za-z0-9][\w.@:-]*$/;
const PLUGIN_VERBS = ["install", "uninstall", "enable", "disable"];

function manageArgs(action: Record<string, unknown>): string[] {
  const kind = word(action.kind);
  const name = word(action.name) || word(action.id);
  if (!NAME.test(name)) throw new Refusal(`"${name}" is not a valid name.`);
  switch (kind) {
    case "mcp-add-http": {
      const url = word(action.url);
      if (!/^https?:\/\/\S+$/.test(url)) throw new Refusal("The address must start with http:// or https://.");
      return ["mcp", "add", "--scope", "local", "--transport", "http", name, url];
    }
    case "mcp-add-stdio": {
      const command = word(action.command).trim();
      if (!command) throw new Refusal("Enter the command that starts the server.");
      const args = Array.isArray(action.args) ? action.args.map(String) : [];
      return ["mcp", "add", "--scope", "local", name, "--", command, ...args];
    }
    case "mcp-remove":
      return ["mcp", "remove", name];
    default: {
      const verb = kind.replace(/^plugin-/, "");
      if (!PLUGIN_VERBS.includes(verb)) throw new Refusal("That can't be changed from here.");
      return ["plugin", verb, name];
    }
  }
}

export const tools: ToolManager = {
  list: { servers: ["mcp", "list"], plugins: ["plugin", "list", "--json"] },
  parse: (servers, plugins) => ({ mcp: parseMcpList(servers), plugins: parsePlugins(plugins) }),
  manage: manageArgs,
};
