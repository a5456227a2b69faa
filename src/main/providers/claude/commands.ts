// Every command that an agent's program would take.
import { basename, join } from "node:path";
import type { SlashCommand } from "../../../shared/providers";
import { readPlainFile } from "../../base/files";
import { commands, describe, skills } from "../shared/entries";
import { installedPlugins, PLUGIN_DEPTH } from "./plugins";

const builtIn = (name: string, description: string, args = false): SlashCommand => ({
  name,
  description,
  source: "built-in",
  args,
});
const BUILT_INS = [
  builtIn("compact", "Summarize the conversation to free up context", true),
  builtIn("clear", "Start a fresh conversation in the same terminal"),
  builtIn("context", "Show what is using the context window"),
  builtIn("btw", "Ask a side question without interrupting the current task", true),
  builtIn("rewind", "Go back to an earlier point (code and conversation)"),
  builtIn("review", "Review the changes on this branch", true),
  builtIn("security-review", "Security review of the pending changes"),
  builtIn("init", "Write a CLAUDE.md describing this codebase"),
  builtIn("usage", "Show plan usage and limits"),
  builtIn("help", "Show help and the available commands"),
  builtIn("model", "Choose the model for this session", true),
  builtIn("mcp", "Manage MCP servers and sign in to them"),
  builtIn("agents", "Manage Claude's own subagents"),
  builtIn("memory", "Edit the CLAUDE.md memory files"),
  builtIn("permissions", "See and change what Claude may do without asking"),
  builtIn("hooks", "See the configured hooks"),
  builtIn("config", "Open Claude's settings"),
  builtIn("cost", "Show what this session has cost"),
  builtIn("status", "Show version, model, account and connectivity"),
  builtIn("doctor", "Check the Claude installation"),
  builtIn("add-dir", "Let Claude work in another folder too", true),
  builtIn("resume", "Pick an earlier conversation to continue"),
  builtIn("export", "Export this conversation as text", true),
  builtIn("pr-comments", "Show the comments on a pull request", true),
];

/** Built-in ones hide all others of their name, the project's hide the person's, and those hide the plugins'. */
export async function listCommands(folder: string, own: string): Promise<SlashCommand[]> {
  const project = join(folder, ".claude");
  const found = await Promise.all([
    skills(join(project, "skills"), "project skill"),
    commands(join(project, "commands"), "project command"),
    skills(join(own, "skills"), "your skill"),
    commands(join(own, "commands"), "your command"),
    plugins(own),
  ]);
  const byName = new Map<string, SlashCommand>();
  for (const command of [...BUILT_INS, ...found.flat()]) {
    // The program takes only the part before a blank for the name.
    if (!byName.has(command.name) && !/\s/.test(command.name)) byName.set(command.name, command);
  }
  return [...byName.values()];
}

async function plugins(own: string): Promise<SlashCommand[]> {
  const found = (await installedPlugins(own)).flatMap(({ name, skills: places, commands: files }) => [
    ...places.map((path) => skills(path, "plugin skill", `${name}:`, PLUGIN_DEPTH)),
    ...files.map((path) =>
      path.endsWith(".md") ? oneCommand(path, `${name}:`) : commands(path, "plugin command", `${name}:`),
    ),
  ]);
  return (await Promise.all(found)).flat();
}

async function oneCommand(file: string, prefix: string): Promise<SlashCommand[]> {
  const text = await readPlainFile(file);
  const name = basename(file, ".md");
  return text === null
    ? []
    : [{ name: prefix + name, description: describe(text), source: "plugin command", args: true }];
}
