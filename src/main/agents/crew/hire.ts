// How an agent comes to be: hired, taken up from a past conversation, or cloned.
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { AgentRecord, HireOptions, LeftoverChoice, LeftoverInUse } from "../../../shared/agents";
import { fitOptions } from "../../../shared/models";
import { isLooser, modeInfo } from "../../../shared/modes";
import { Refusal } from "../../../shared/refusal";
import { isFolder } from "../../base/files";
import { assertBranch } from "../../git/branches";
import { sharesBranches } from "../../git/repository";
import { unmerged } from "../../git/unmerged";
import {
  type AgentPlace,
  attachLeftover,
  createWorktree,
  halfMade,
  keepPlace,
  leftoverOf,
  makesBranch,
  nameTaken,
  removeLeftover,
  type Worktree,
  worktreeFor,
} from "../../git/worktrees";
import type { Agent } from "../agent";
import type { AgentsParts } from "../deps";
import type { Launcher } from "../program/launch";
import type { OpenElsewhere } from "../program/openElsewhere";
import { cleanName, type Names } from "./agentNames";
import type { Roster } from "./roster";

export interface HireRequest {
  folder: string;
  options: HireOptions;
  /** The wanted name; a free one when it cleans to nothing. */
  name?: string;
  /** The branch its work starts from, and lands on. */
  base?: string;
  /** It starts from this branch, wherever its work lands. */
  from?: string;
  leftover?: LeftoverChoice;
}

/** Somebody new in a project. */
export interface Newcomer {
  /** Where it has to be known before there is a record. */
  id?: string;
  folder: string;
  /** The wanted name, clean; a free one when it is empty. */
  name: string;
  /** The id of its program. */
  provider: string;
  options: HireOptions;
  /** Makes its folder and branch; without any it works in `sharedFolder`, else in the project folder. */
  place(at: AgentPlace): Promise<Worktree | null>;
  sharedFolder?: string;
  /** The agent that it works for, and what it is to do. */
  parent?: string;
  task?: string;
  /** It makes the project's workflows with the person. */
  builder?: true;
}

export type Hiring = ReturnType<typeof createHiring>;

type HiringDeps = Pick<AgentsParts, "home" | "providerOf" | "preferences" | "accounts" | "rememberProject">;

export function createHiring(
  deps: HiringDeps,
  roster: Roster,
  launcher: Launcher,
  names: Names,
  openElsewhere: OpenElsewhere,
) {
  const rootDir = join(deps.home, "worktrees");
  const records = () => roster.all().map(({ record }) => record);

  async function leftoverFor(repoPath: string, name: string): Promise<LeftoverInUse | null> {
    const left = await leftoverOf({ repoPath, name, rootDir });
    if (!left) return null;
    for (const { name, cwd, branch, repoPath: its } of records())
      if (cwd === left.path || (branch === left.branch && (await sharesBranches(repoPath, its))))
        return { ...left, inUse: name };
    return left;
  }

  /** Clears the way for a wanted name; gives the worktree when the old one is taken up again. */
  async function settleLeftover({ folder, options, leftover }: HireRequest, name: string): Promise<Worktree | null> {
    const place = { repoPath: folder, name, rootDir };
    if (!(await makesBranch({ repoPath: folder, inPlace: options.inPlace })) || !(await nameTaken(place))) return null;
    const left = await leftoverFor(folder, name);
    if (left?.inUse) throw new Refusal(`${left.inUse} still works on qm/${name}. Pick another name.`);
    if (leftover === "reuse") return attachLeftover(place);
    if (leftover !== "replace") {
      const what = `A branch or folder named qm/${name} is left over from an earlier agent here.`;
      throw new Refusal(`${what} Pick another name, or delete that branch first.`);
    }
    await removeLeftover(place);
    return null;
  }

  /** A program that doesn't start leaves its agent asleep, not lost. */
  async function launched(agent: Agent): Promise<AgentRecord> {
    await launcher.launch(agent);
    return agent.record;
  }

  const placed = (folder: string, worktree: Worktree | null, sharedFolder = folder) => ({
    repoPath: folder,
    cwd: worktree?.path ?? sharedFolder,
    branch: worktree?.branch ?? null,
    base: worktree?.base ?? null,
  });

  const noteFailure = (error: unknown) => console.error("hire:", error);

  /** Goes on with a place that was just made. When that fails, nothing of it stays. */
  async function settled<T>(at: AgentPlace, worktree: Worktree | null, goOn: () => Promise<T> | T): Promise<T> {
    try {
      const done = await goOn();
      if (worktree) await keepPlace(at);
      return done;
    } catch (error) {
      if (worktree && !worktree.reused) {
        await removeLeftover(at).catch(noteFailure);
      }
      throw error;
    }
  }

  /** A full disk must not keep anyone from working. */
  function remember(folder: string) {
    try {
      deps.rememberProject(folder);
    } catch (error) {
      console.error("workspaces.json:", error);
    }
  }

  /** The login under which a past conversation goes on: the program's own wherever that has it. */
  function loginWith(sessionId: string): string {
    const { id, transcript } = deps.providerOf({});
    return deps.accounts.folders(id).find(({ dir }) => transcript.holds(sessionId, dir))?.id ?? "";
  }

  /** The branch of the agent that had the conversation, where it holds what nobody has merged. */
  async function earlierWork(record: AgentRecord): Promise<string | undefined> {
    const branch = deps.providerOf(record).transcript.branchOf(record);
    if (!branch?.startsWith("qm/") || branch === record.branch) return undefined;
    return (await unmerged(record.repoPath, branch, record.base)).subjects.length > 0 ? branch : undefined;
  }

  /** The mode in which the person left the conversation, where a program asks less by itself. */
  function askedIn(record: AgentRecord): string | undefined {
    const { transcript, autonomy } = deps.providerOf(record);
    const mode = transcript.modeOf(record);
    return mode && isLooser(autonomy.full, mode) ? modeInfo(mode).id : undefined;
  }

  /** Into the list and saved; its program isn't launched yet. */
  const takeOn = ({ id = randomUUID(), folder, place, parent, task, builder, ...newcomer }: Newcomer) =>
    names.reserve(folder, newcomer.name, async (name) => {
      const at = { repoPath: folder, name, rootDir };
      const worktree = await place(at);
      return settled(at, worktree, () => {
        // It may have been removed meanwhile: nobody would know of its subagent.
        if (parent && roster.byId(parent)?.leaving !== false) throw new Refusal("Unknown agent.");
        const provider = deps.providerOf({ provider: newcomer.provider });
        const { account, ...options } = newcomer.options;
        const record: AgentRecord = {
          id,
          name,
          sessionId: randomUUID(),
          ...placed(folder, worktree, newcomer.sharedFolder),
          provider: provider.id,
          started: false,
          hiredAt: Date.now(),
          options: fitOptions(provider.models, options),
          ...(parent && { parent, task }),
          ...(builder && { builder }),
        };
        deps.accounts.assign(record, account ?? deps.preferences().defaults.accounts[provider.id] ?? "");
        return roster.add(record).record;
      });
    });

  return {
    /** Deletes what the end of the app has left of agents that were just being hired. */
    async clearHalfMade() {
      for (const at of await halfMade(rootDir)) {
        const { repoPath, name } = at;
        const isUsed = records().some(({ branch, ...agent }) => agent.repoPath === repoPath && branch === `qm/${name}`);
        if (isUsed) await keepPlace(at);
        // Nobody gets the name meanwhile. The project may be on a disk that isn't there now.
        else if (isFolder(repoPath))
          await names.reserve(repoPath, name, () => removeLeftover(at, true)).catch(noteFailure);
      }
    },

    /** What an earlier agent of that name left, as far as a hire there would meet it. */
    async leftover(folder: string, wanted: string, inPlace: boolean) {
      const name = cleanName(wanted);
      if (!name || !(await makesBranch({ repoPath: folder, inPlace }))) return null;
      return leftoverFor(folder, name);
    },

    async hire(request: HireRequest) {
      const { folder, options, base } = request;
      const name = cleanName(request.name);
      const record = await takeOn({
        folder,
        name,
        provider: options.provider || deps.preferences().setup.defaultProvider,
        options,
        async place(at) {
          let worktree = name ? await settleLeftover(request, name) : null;
          if (!worktree) {
            if (base) await assertBranch(folder, base);
            worktree = await worktreeFor({ ...at, inPlace: options.inPlace, base, from: request.from });
          }
          return worktree;
        },
      });
      remember(folder);
      return launched(roster.byId(record.id)!);
    },
    takeOn,

    resume(folder: string, sessionId: string) {
      if (!/^[0-9a-f-]{36}$/i.test(sessionId)) throw new Refusal("That is not a session id.");
      const free = () => {
        const holder = records().find((agent) => agent.sessionId === sessionId);
        if (holder) throw new Refusal(`${holder.name} is already running that session.`);
      };
      free();
      return names.reserve(folder, undefined, async (name) => {
        await openElsewhere.assertClosed({ sessionId });
        const at = { repoPath: folder, name, rootDir };
        const worktree = await worktreeFor(at);
        const agent = await settled(at, worktree, () => {
          // Two windows may have asked for it.
          free();
          const record: AgentRecord = {
            id: randomUUID(),
            name,
            sessionId,
            ...placed(folder, worktree),
            provider: deps.providerOf({}).id,
            started: true,
            hiredAt: Date.now(),
          };
          deps.accounts.assign(record, loginWith(sessionId));
          record.chosenMode = askedIn(record);
          return roster.add(record);
        });
        agent.record.earlier = await earlierWork(agent.record).catch(() => undefined);
        remember(folder);
        return launched(agent);
      });
    },

    clone({ record: source }: Agent, model?: string) {
      if (!source.started) {
        throw new Refusal(`${source.name} has not started a conversation yet, so there is nothing to copy.`);
      }
      return names.reserve(source.repoPath, undefined, async (name) => {
        const at = { repoPath: source.repoPath, name, rootDir };
        const worktree = source.branch ? await createWorktree({ ...at, from: source.branch }) : null;
        const { account, configDir, provider, options, chosenMode, ownMode } = source;
        const record: AgentRecord = {
          id: randomUUID(),
          name,
          sessionId: randomUUID(),
          ...placed(source.repoPath, worktree),
          cwd: worktree?.path ?? source.cwd,
          base: worktree && (source.base ?? worktree.base),
          provider,
          ...(account && { account, configDir }),
          started: false,
          hiredAt: Date.now(),
          options: { ...options, ...(model && { model }) },
          ...(chosenMode !== undefined && { chosenMode }),
          ...(ownMode !== undefined && { ownMode }),
          forkOf: source.sessionId,
          cloneOf: source.id,
        };
        return launched(await settled(at, worktree, () => roster.add(record)));
      });
    },
  };
}
