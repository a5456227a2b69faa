// The files from which Claude Code was seen to take its settings.
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { isFile, readPlainFile } from "../../base/files";
import type { PrepareInput } from "../provider";
import { type Json, parseJson, recordOf } from "./json";
import { ownHome } from "./transcript/places";

/** In bytes. One argument holds twice that, and with it all else that an agent is told at its start. */
const MAX_INSTRUCTIONS = 65_536;
const SHARED = "settings.json";
const LOCAL = "settings.local.json";

/** The folder of an organisation's settings. */
const MANAGED: Record<string, string> = {
  darwin: "/Library/Application Support/ClaudeCode",
  win32: "C:\\Program Files\\ClaudeCode",
};

const read = async (file: string): Promise<Json> => recordOf(parseJson((await readPlainFile(file)) ?? ""));

const inFolder = (folder: string, ...names: string[]) => names.map((name) => join(folder, ".claude", name));

/** All settings that hold for an agent. In a worktree the local ones of the first checkout hold, too. */
export async function settingsFor(
  { configDir = ownHome(), cwd, checkout = cwd, platform }: PrepareInput,
  managed = MANAGED[platform] ?? "/etc/claude-code",
): Promise<Json[]> {
  const more = join(managed, "managed-settings.d");
  const names = (await readdir(more).catch(() => [])).filter((name) => name.endsWith(".json"));
  const files = [
    join(configDir, SHARED),
    ...inFolder(cwd, SHARED, LOCAL),
    ...inFolder(checkout, LOCAL),
    join(managed, "managed-settings.json"),
    ...names.map((name) => join(more, name)),
  ];
  return Promise.all(files.map(read));
}

/** What the person has settled on a login, without one on the program's own. */
export const settingsOf = (configDir = ownHome()): Promise<Json> => read(join(configDir, SHARED));

/** What the person wrote for agents in the project and didn't commit: the program looks for it where they work. */
export async function ownInstructions({ places = [] }: PrepareInput): Promise<string> {
  const left = places.flatMap(({ here, opened }) =>
    ["CLAUDE.md", join(".claude", "CLAUDE.md"), "CLAUDE.local.md"].map(async (name) => {
      const text = isFile(join(here, name)) ? null : await readPlainFile(join(opened, name));
      return text?.trim() && `The person's ${name} says:\n\n${text.trim()}`;
    }),
  );
  return Buffer.from((await Promise.all(left)).filter(Boolean).join("\n\n")).toString("utf8", 0, MAX_INSTRUCTIONS);
}

/** The settings of a folder alone. */
export const settingsIn = (folder: string): Promise<Json[]> => Promise.all(inFolder(folder, SHARED, LOCAL).map(read));
