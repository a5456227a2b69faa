// Skills that other programs keep on this computer. Their folders are only read; an import makes a link in the library.
import { readFile, realpath } from "node:fs/promises";
import { basename, join } from "node:path";
import { parseDoc } from "../../../shared/library/document";
import type { Imported, SkillCandidate } from "../../../shared/library/skills";
import { type ClaudePlugin, installedPlugins, PLUGIN_DEPTH, syncedPlugins } from "../../providers/claude/plugins";
import { skillDirs } from "../../providers/shared/entries";
import { ownFolders } from "../items";
import { SKILL } from "../skillFiles";
import type { FoundAt, Library } from "../store";
import { installerSources } from "./installed";
import type { LinkPlaces } from "./removal";

/** A login of Claude Code, and the folder of its settings and plugins. */
export interface ClaudeLogin {
  name?: string;
  dir: string;
}

export interface SourcePlaces extends LinkPlaces {
  /** The one of them that the window shows, when what is found is for nobody else. */
  shown?: string;
  logins: readonly ClaudeLogin[];
}

/** What the place says of every skill in it. */
type PlaceFacts = Pick<SkillCandidate, "source" | "kind" | "project" | "from" | "license" | "accounts">;

const GLOBAL = [
  [".claude", "skills"],
  [".agents", "skills"],
  [".gemini", "skills"],
  [".gemini", "antigravity", "skills"],
  [".gemini", "antigravity-cli", "skills"],
];
const PROJECT = [".claude/skills", ".agents/skills"];

/** Each skill once, by the first place in which it was found. */
export async function scanSources(places: SourcePlaces): Promise<SkillCandidate[]> {
  const { root, home, projects, shown, logins } = places;
  const installedFrom = await installerSources(home);
  const global = GLOBAL.map((way) => skillsBelow(join(home, ...way), { source: `~/${way.join("/")}`, kind: "global" }));
  const inProjects = [...new Set(projects)].flatMap((project) =>
    PROJECT.map((way) => {
      const whose = project === shown ? "this project's" : `${basename(project)}'s`;
      return skillsBelow(join(project, way), { source: `${whose} ${way}`, kind: "project", project });
    }),
  );
  const found = (await Promise.all([...global, ...inProjects, scanPlugins(home, logins)])).flat();
  const isOwn = ownFolders(root);
  const seen = new Set<string>();
  return found
    .filter(({ real, kind }) => {
      // What the library itself linked somewhere would be offered as its own original.
      if (isOwn(real)) return false;
      if (kind === "plugin") return true;
      return !seen.has(real) && seen.add(real);
    })
    .map((skill) => (skill.kind === "global" ? { ...skill, from: installedFrom(skill.real) } : skill));
}

/** The skills of Claude Code's plugins; one that several logins have is one. */
export async function scanPlugins(home: string, logins: readonly ClaudeLogin[]): Promise<SkillCandidate[]> {
  const own = pluginSkills(installedPlugins(join(home, ".claude")));
  const ofLogins = logins.flatMap(({ name, dir }) =>
    [installedPlugins(dir), syncedPlugins(dir)].map((plugins) => pluginSkills(plugins, name)),
  );
  const skills = new Map<string, SkillCandidate>();
  for (const skill of (await Promise.all([own, ...ofLogins])).flat()) {
    const key = `${skill.from}/${skill.name}`;
    const first = skills.get(key);
    if (first) first.accounts = [...new Set([...(first.accounts ?? []), ...(skill.accounts ?? [])])];
    else skills.set(key, skill);
  }
  return [...skills.values()];
}

export const pluginLabel = (name: string): string => `Claude plugin ${name}`;

async function pluginSkills(plugins: Promise<ClaudePlugin[]>, account?: string): Promise<SkillCandidate[]> {
  const found = (await plugins).flatMap(({ name, version, license, skills }) => {
    const facts: PlaceFacts = {
      source: pluginLabel(name),
      kind: "plugin",
      from: version ? `${name} ${version}` : name,
      ...(license && { license }),
      ...(account && { accounts: [account] }),
    };
    return skills.map((folder) => skillsBelow(folder, facts, PLUGIN_DEPTH));
  });
  return (await Promise.all(found)).flat();
}

async function skillsBelow(folder: string, facts: PlaceFacts, depth = 1): Promise<SkillCandidate[]> {
  const read = async (dir: string): Promise<SkillCandidate> => {
    const text = await readFile(join(dir, SKILL), "utf8").catch(() => "");
    const { name, description } = parseDoc(text);
    const real = await realpath(dir).catch(() => dir);
    return { ...facts, name: name || basename(dir), description, dir, real };
  };
  return Promise.all((await skillDirs(folder, depth)).map(read));
}

/** What the library notes of a skill that was found. */
export function placeOf({ kind, project, from, license, accounts, source }: SkillCandidate): FoundAt {
  return {
    kind,
    ...(project && { project }),
    ...(from && { from }),
    ...(license && { license }),
    ...(accounts && { accounts }),
    label: source,
  };
}

export async function importCandidates(
  library: Pick<Library, "addSkillFolder">,
  chosen: readonly SkillCandidate[],
): Promise<Imported> {
  const added: string[] = [];
  const skipped: Imported["skipped"] = [];
  for (const skill of chosen) {
    const item = await library.addSkillFolder(skill.dir, placeOf(skill));
    if (item) added.push(item.id);
    else skipped.push({ name: skill.name, reason: "already in the library, or not a skill" });
  }
  return { added, skipped };
}
