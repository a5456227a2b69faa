// Claude Code's plugins, as the folder of a login lists them. What can't be read costs only what it would have listed.
import { readdir } from "node:fs/promises";
import { join, resolve } from "node:path";
import { readPlainFile } from "../../base/files";
import { isInside } from "../../base/folders";
import { type Json, parseJson, recordOf, textOf, wordOf } from "./json";

/** So deep a plugin may group its skills. */
export const PLUGIN_DEPTH = 4;

export interface ClaudePlugin {
  name: string;
  version?: string;
  license?: string;
  /** Where its skills are, and its commands: folders, and for commands also single files. */
  skills: string[];
  commands: string[];
}

const readRecord = async (file: string): Promise<Json> => recordOf(parseJson((await readPlainFile(file)) ?? ""));

const manifestOf = (root: string): Promise<Json> => readRecord(join(root, ".claude-plugin", "plugin.json"));

/** Those that the person installed and has switched on. */
export async function installedPlugins(login: string): Promise<ClaudePlugin[]> {
  const [list, settings] = await Promise.all([
    readRecord(join(login, "plugins", "installed_plugins.json")),
    readRecord(join(login, "settings.json")),
  ]);
  const enabled = recordOf(settings.enabledPlugins);
  const found = Object.entries(recordOf(list.plugins)).map(async ([key, installs]) => {
    const install = recordOf(Array.isArray(installs) ? installs[0] : undefined);
    const root = wordOf(install.installPath);
    if (!root || enabled[key] !== true) return [];
    const manifest = await manifestOf(root);
    /** The places that the manifest names, as far as they lie inside the plugin. */
    const places = (value: unknown, usual: string) => {
      const named = (Array.isArray(value) ? value : [value]).flatMap((path) => textOf(path) ?? []);
      const inside = named.map((path) => resolve(root, path)).filter((path) => isInside(root, path));
      return inside.length ? inside : [join(root, usual)];
    };
    return {
      name: key.split("@", 1)[0]!,
      version: wordOf(install.version) ?? wordOf(manifest.version),
      license: wordOf(manifest.license),
      skills: places(manifest.skills, "skills"),
      commands: places(manifest.commands, "commands"),
    };
  });
  return (await Promise.all(found)).flat();
}

/** Those that come with the login from elsewhere. */
export async function syncedPlugins(login: string): Promise<ClaudePlugin[]> {
  const buckets = await foldersIn(join(login, "plugins", "synced"));
  const roots = (await Promise.all(buckets.map(foldersIn))).flat();
  const found = roots.map(async (root) => {
    const { name, version, license } = await manifestOf(root);
    if (!wordOf(name)) return [];
    const facts = { name: wordOf(name)!, version: wordOf(version), license: wordOf(license) };
    return { ...facts, skills: [join(root, "skills")], commands: [] };
  });
  return (await Promise.all(found)).flat();
}

const foldersIn = (folder: string): Promise<string[]> =>
  readdir(folder, { withFileTypes: true }).then(
    (entries) =>
      entries
        .filter((entry) => entry.isDirectory() && !entry.name.startsWith("."))
        .map(({ name }) => join(folder, name)),
    () => [],
  );
