// The skills that Claude Code finds by itself, whatever it is given besides.
import { join } from "node:path";
import { skillDirs } from "../shared/entries";
import { installedPlugins, PLUGIN_DEPTH, syncedPlugins } from "./plugins";

interface OwnSkill {
  dir: string;
  /** The name of the plugin that brings it. */
  plugin?: string;
}

/** Of a login's folder, of its plugins, and of the folder that the program works in. */
export async function ownSkills(login: string, folder?: string): Promise<OwnSkill[]> {
  const near = [login, ...(folder ? [join(folder, ".claude")] : [])].map(async (place) =>
    (await skillDirs(join(place, "skills"), 1)).map((dir) => ({ dir })),
  );
  const plugins = [installedPlugins(login), syncedPlugins(login)].map(async (some) => {
    const found = (await some).flatMap(({ name: plugin, skills }) =>
      skills.map(async (place) => (await skillDirs(place, PLUGIN_DEPTH)).map((dir) => ({ dir, plugin }))),
    );
    return (await Promise.all(found)).flat();
  });
  return (await Promise.all([...near, ...plugins])).flat();
}
