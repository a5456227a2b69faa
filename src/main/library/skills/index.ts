// The skills that other programs keep, and the library's among them: found, installed, linked, measured and deleted.
import { basename, join } from "node:path";
import { slug as idOf, skillKey } from "../../../shared/library/document";
import type { LibraryText, ListedItem } from "../../../shared/library/items";
import type { PlaybookRule } from "../../../shared/library/playbook";
import type {
  Imported,
  Installed,
  RemovalScope,
  SkillCandidate,
  SkillDeletePlan,
  SkillPlaces,
  SkillRemovalPlan,
  SkillTarget,
} from "../../../shared/library/skills";
import { Refusal } from "../../../shared/refusal";
import { realFolder } from "../../base/folders";
import { slug } from "../../git/worktrees";
import { skillsOfClaude } from "../ownSkills";
import type { Library } from "../store";
import { carryOutDelete, planDelete, skillRoots } from "./delete";
import { refuseLosses } from "./installed";
import { installSkills, listSkills, type RunInstaller } from "./installer";
import { createLogos, type Fetch } from "./logos";
import { allTargets, applySkillRemoval, type LinkPlaces, planSkillRemoval } from "./removal";
import { createSizes } from "./sizes";
import { globalTargets, link, linkStates, projectTargets, unlink, unlinkEntry } from "./skillLinks";
import { type ClaudeLogin, importCandidates, placeOf, scanPlugins, scanSources } from "./sources";

interface SkillsDeps {
  library: Library;
  /** The rules of a project's playbook, or of the one for all. */
  rules(project?: string): readonly PlaybookRule[];
  /** The person's home folder. */
  home: string;
  /** All projects that the app knows. */
  projects(): string[];
  /** Every login of Claude Code. */
  logins(): ClaudeLogin[];
  runInstaller: RunInstaller;
  /** Sizes, pictures or skills changed. */
  onChange(): void;
  fetch?: Fetch;
}

export type Skills = ReturnType<typeof createSkills>;

/**
 * Keeps one store of pictures and one of sizes for the library, and gives the methods that work on
 * them. Projects and logins are asked for at each call, so one that is added later counts without
 * creating all this again.
 */
export function createSkills(deps: SkillsDeps) {
  const { library, home, projects, logins, runInstaller, onChange } = deps;
  const { root } = library;
  const logos = createLogos(join(root, "logos"), deps.fetch);
  const sizes = createSizes({ file: join(root, "sizes.json"), list: library.list, onSizes: onChange });
  const links = (): LinkPlaces => ({ root, home, projects: projects() });
  const targetsFor = (folder?: string): SkillTarget[] => [
    ...globalTargets(home),
    ...(folder ? projectTargets(folder) : []),
  ];
  // The given folder is scanned even if it is none of the app's projects; without one, only the
  // known projects are.
  const scan = (folder?: string, shown?: string) => {
    const known = folder ? [folder, ...projects()] : projects();
    return scanSources({ root, home, projects: known, shown, logins: logins() });
  };

  // Accepts a path from outside only when a scan has a skill with just that path. The scan gets no
  // folder here, so a skill in a project the app doesn't know is refused.
  async function found(dir: string): Promise<SkillCandidate> {
    const skill = (await scan()).find((one) => one.dir === dir);
    if (!skill) throw new Refusal("That folder is not a skill the app found.");
    return skill;
  }

  /** Looks for the skills' pictures; who waits for them hears of those that came. */
  async function findLogos(ids: readonly string[], force = false): Promise<void> {
    const came = await Promise.all(
      ids.map(async (id) => {
        // An item that has left the library meanwhile, or that has no folder elsewhere, has no
        // place and counts as no picture found.
        const place = (await library.get(id))?.place;
        return place ? logos.find(id, place, force) : false;
      }),
    );
    if (came.includes(true)) onChange();
  }

  // The common end of import and install. It returns as soon as the library has the skills: the
  // search for pictures goes on unawaited and reports through onChange if it finds any.
  async function add(chosen: readonly SkillCandidate[]): Promise<Imported> {
    const imported = await importCandidates(library, chosen);
    sizes.measureSoon();
    void findLogos(imported.added);
    return imported;
  }

  /** A skill's links go first: once it has left the library, nobody could clear them. */
  async function remove(id: string): Promise<void> {
    const item = await library.get(id);
    // Items of other kinds have no links to clear.
    if (item?.kind === "skill") await unlinkEntry(root, id, allTargets(links()));
    await library.remove(id);
    onChange();
  }

  /** Each update of a plugin has a new folder, and the old one is deleted some days later. */
  async function followPlugins(): Promise<void> {
    const linked = (await library.list()).filter(({ place }) => place?.kind === "plugin");
    if (linked.length === 0) return;
    const found = await scanPlugins(home, logins());
    let moved = false;
    for (const { id, place } of linked) {
      // The plugin's label must agree, and then either the id made from name and folder or the
      // folder's own name. So a skill that was given another name is still recognised by its
      // folder.
      const theirs = found.filter(
        ({ name, dir, source }) =>
          source === place!.label && (idOf(skillKey(name, dir)) === id || basename(dir) === basename(place!.real)),
      );
      const [newest] = theirs;
      // Nothing moves while any match still is the folder in use, even if it isn't the first. With
      // 1.0/pdf in use, finding 1.0/pdf and 1.1/pdf changes nothing; finding 1.1/pdf alone moves
      // the entry there.
      if (newest && !theirs.some(({ real }) => real === place!.real)) {
        await library.follow(id, newest.dir, placeOf(newest));
        moved = true;
      }
    }
    // One call after the loop, however many entries moved.
    if (moved) onChange();
  }

  async function deletePlan(id: string): Promise<SkillDeletePlan> {
    const item = await library.get(id);
    if (item?.kind !== "skill") throw new Refusal(`${id} is not a skill in the library.`);
    const known = projects();
    // The undefined stands for the playbook for all. Rules are counted, not playbooks: one there
    // and one in each of two projects make 3.
    const rules = [undefined, ...known].flatMap((project) => deps.rules(project)).filter((rule) => rule.id === id);
    return planDelete(item, { roots: skillRoots(home, known), rules: rules.length, bytes: sizes.of(id)?.bytes });
  }

  return {
    /** The whole library as the window lists it. */
    async items(): Promise<ListedItem[]> {
      sizes.ask();
      const items = await library.list();
      const kept = await logos.all();
      // Only plugin skills without a picture are searched here, at every listing; the others get
      // theirs when they are added or refreshed.
      const plugins = items.filter(({ id, place }) => place?.kind === "plugin" && !kept.has(id));
      const came = await Promise.all(plugins.map(({ id, place }) => logos.find(id, place!)));
      // Read a second time only if a picture came, since the first reading doesn't have it.
      const pictures = came.includes(true) ? await logos.all() : kept;
      return items.map((item) => ({ ...item, size: sizes.of(item.id), logo: pictures.get(item.id) }));
    },

    followPlugins,

    /** Skills of other programs on this computer. */
    sources: (folder?: string) => scan(folder, folder),
    // The paths are matched against a new scan, and those it doesn't have are left out without an
    // error.
    import: async (folder: string | undefined, dirs: readonly string[]): Promise<Imported> =>
      add((await scan(folder)).filter(({ dir }) => dirs.includes(dir))),
    originalDiff: async (id: string, dir: string) => library.originalDiff(id, (await found(dir)).dir),
    async linkOriginal(id: string, dir: string, anyway: boolean): Promise<LibraryText> {
      const original = await found(dir);
      // Works with the place from the scan just made, not with anything the caller says about the
      // folder beyond its path.
      const item = await library.linkOriginal(id, original.dir, placeOf(original), anyway);
      sizes.measureSoon();
      onChange();
      return item;
    },
    refreshLogo: (id: string) => findLogos([id], true),

    offered: (repository: string) => listSkills(repository, runInstaller),
    async install(repository: string, names: readonly string[], onLine: (line: string) => void): Promise<Installed> {
      // The check sits inside the runner, so it comes right before the installer starts. If it
      // throws, the installer isn't run and the skill's folder stays as it was.
      const run: RunInstaller = async (...command) => {
        await refuseLosses(home, names);
        return runInstaller(...command);
      };
      const installed = await installSkills(repository, names, run, onLine);
      // The installer tells paths that may lead through links, while candidates are compared by
      // their real folder.
      const places = installed.map(({ path }) => realFolder(path));
      // Scanned only now, because the new folders weren't there before the installer ran.
      const imported = await add((await scan()).filter(({ real }) => places.includes(real)));
      onChange();
      return { names: installed.map(({ name }) => name), ...imported };
    },

    /** What each folder that a skill can be linked into holds of the library's skills. */
    async places(folder?: string): Promise<SkillPlaces> {
      // Without a folder only the places for all projects are listed.
      const targets = targetsFor(folder);
      const ids = await library.skillIds();
      // One list of states for each target, in the order of the ids; statesOf relies on that
      // order.
      const states = await Promise.all(targets.map((target) => linkStates(root, ids, target)));
      const own = await Promise.all(logins().map(({ dir }) => skillsOfClaude(library, dir, folder)));
      // A skill that several logins have is named once.
      const claudeOwn = [...new Set(own.flatMap((some) => [...some]))];
      // Turns the lists round, from one per target to one record per skill. For the second skill,
      // at is 1, and each target's id gets the second state of that target's list.
      const statesOf = (at: number) => Object.fromEntries(targets.map(({ id }, target) => [id, states[target]![at]!]));
      // A skill that Claude has as its own is not also reported as switched off.
      return {
        claudeOff: [...library.claudeOff()].filter((id) => !claudeOwn.includes(id)),
        claudeOwn,
        targets,
        skills: ids.map((id, at) => ({ id, states: statesOf(at) })),
        projects: projects().map((path) => ({ key: slug(path), path, name: basename(path) })),
      };
    },
    async link(id: string, targetId: string, on: boolean, folder?: string): Promise<void> {
      // A target of a project is found only when that project's folder is given too.
      const target = targetsFor(folder).find((one) => one.id === targetId);
      if (!target) throw new Refusal("Not a place skills can be linked into.");
      // These are the imported functions: a method's name is not in scope inside the object, so
      // link doesn't call itself.
      await (on ? link : unlink)(root, id, target);
    },
    removalPlan: (id: string, scope: RemovalScope) => planSkillRemoval(links(), id, scope),
    applyRemoval: (id: string, scope: RemovalScope, shown: SkillRemovalPlan) =>
      applySkillRemoval(links(), id, scope, shown),

    remove,
    deletePlan,
    // Plans anew instead of taking a plan from the caller, so it acts on what is on disk now. When
    // the plan is refused, or tracked and not confirmed, carryOutDelete throws and the library
    // keeps its entry.
    async delete(id: string, anyway: boolean): Promise<SkillDeletePlan> {
      const plan = await deletePlan(id);
      await carryOutDelete(plan, anyway);
      // Comes after the files, so that a failed deletion leaves the skill in the library to try
      // again.
      await remove(id);
      return plan;
    },
  };
}
