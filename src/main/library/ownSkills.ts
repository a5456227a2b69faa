// Which of the library's skills Claude Code has already. Given once more, each would be listed and paid for twice.
import { basename, dirname, join } from "node:path";
import { realFolder } from "../base/folders";
import { ownSkills } from "../providers/claude/ownSkills";
import { pluginLabel } from "./skills/sources";
import type { Library } from "./store";

const OF_PROJECT = join(".claude", "skills");

/** Those that it finds under a login, and in the folder where it works; `project` is the one that this is a copy of. */
export async function skillsOfClaude(
  library: Pick<Library, "skillIds" | "places">,
  login: string,
  folder?: string,
  project = folder,
): Promise<Set<string>> {
  const [ids, own] = await Promise.all([library.skillIds(), ownSkills(login, folder)]);
  const near = own.filter(({ plugin }) => !plugin);
  const names = new Set(near.map(({ dir }) => basename(dir)));
  const folders = new Set(near.map(({ dir }) => realFolder(dir)));
  // Each login has plugins of its own, and each of their updates another folder.
  const ofPlugins = new Set(own.flatMap(({ dir, plugin }) => (plugin ? join(pluginLabel(plugin), basename(dir)) : [])));
  const places = library.places();
  return new Set(
    ids.filter((id) => {
      const place = places.get(id);
      if (names.has(id) || !place) return names.has(id);
      const { kind, label, real } = place;
      const name = basename(real);
      const isCopied = kind === "project" && place.project === project && dirname(real).endsWith(OF_PROJECT);
      return folders.has(real) || (isCopied && names.has(name)) || ofPlugins.has(join(label, name));
    }),
  );
}
