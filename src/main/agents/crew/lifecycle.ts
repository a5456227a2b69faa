// What the person changes about an agent that is there. Most of it takes effect by a new launch of its program.
import type { AgentRecord, HireOptions } from "../../../shared/agents";
import { hasFinished } from "../../../shared/crew";
import { fitOptions } from "../../../shared/models";
import type { Role } from "../../../shared/projects";
import { Refusal } from "../../../shared/refusal";
import { withRole } from "../../../shared/roles";
import { type Agent, isAwake, isBusy, isCutOff } from "../agent";
import type { AgentsParts } from "../deps";
import { tellRemote } from "../doing/screenWatch";
import type { Launcher } from "../program/launch";
import type { OpenElsewhere } from "../program/openElsewhere";
import { checkName, type Names } from "./agentNames";
import type { Roster } from "./roster";

const MAX_GROUP = 24;

export type Lifecycle = ReturnType<typeof createLifecycle>;

type LifecycleDeps = Pick<AgentsParts, "push" | "providerOf" | "preferences" | "accounts" | "services" | "rolesIn"> & {
  names: Names;
  worktreesOf(folder: string): string;
  /** Why the agent can't be put to sleep now; empty when it can. */
  blockerOf(agent: Agent): Promise<string>;
};

/**
 * Each method changes the record through the roster first and then has the launcher start the
 * program anew, since relaunch is given nothing but the agent. Refusals are thrown before anything
 * is changed.
 */
export function createLifecycle(deps: LifecycleDeps, roster: Roster, launcher: Launcher, openElsewhere: OpenElsewhere) {
  const { push, providerOf, names } = deps;

  /** A new launch takes the conversation along, but not a turn under way. */
  function relaunchWith(agent: Agent, options: HireOptions): HireOptions {
    roster.change(agent, { options });
    launcher.relaunch(agent);
    return options;
  }

  /** The mode that the person chose for it: what came with its role goes with that. */
  function ownMode({ options = {}, ...record }: AgentRecord, role: Role | undefined): string | undefined {
    const { permissionMode: mode } = options;
    // A chosen mode wins over the one in the options. With neither, the result is undefined.
    if (record.chosenMode !== undefined || !mode) return record.chosenMode ?? mode;
    // A mode equal to the role's counts as brought by it, so the answer is the mode kept aside in
    // the record, else the default from the preferences. An empty default becomes undefined.
    const brought = role?.options.permissionMode === mode;
    return brought ? (record.ownMode ?? (deps.preferences().defaults.permissionMode || undefined)) : mode;
  }

  function mayRelaunch(agent: Agent) {
    if (!isAwake(agent)) throw new Refusal("That agent is not running.");
    if (isBusy(agent)) throw new Refusal("Wait until it finishes its turn.");
  }

  return {
    listed: () =>
      roster
        .all()
        .filter(({ record }) => !record.parent)
        .map((agent) => ({
          ...agent.record,
          online: isAwake(agent),
          ...(agent.turn.activity && { activity: agent.turn.activity }),
          ...(isCutOff(agent) && { cutOff: true as const }),
          ...(agent.lastLine && { lastLine: agent.lastLine }),
        })),
    async rename(agent: Agent, wanted: string) {
      // The empty list makes this only clean the name and refuse one that cleans to nothing;
      // whether it is taken is for `reserve` to find out.
      const name = checkName(wanted, []);
      // Must come before `reserve`, which would count the agent's own name as taken.
      if (name === agent.record.name) return name;
      return names.reserve(agent.record.repoPath, name, async () => {
        roster.change(agent, { name });
        return name;
      });
    },
    // Text that is blank after trimming takes the agent out of its group.
    setGroup: (agent: Agent, text: string) =>
      roster.change(agent, { group: text.trim().slice(0, MAX_GROUP) || undefined }),
    reconfigure(agent: Agent, { model, effort }: Pick<HireOptions, "model" | "effort">) {
      mayRelaunch(agent);
      // An empty or absent model or effort leaves the old one in place. The merged options are
      // then fitted as a whole to the models of its program.
      const options = { ...agent.record.options, ...(model && { model }), ...(effort && { effort }) };
      relaunchWith(agent, fitOptions(providerOf(agent.record).models, options));
    },
    async setRole(agent: Agent, role: Role | null) {
      mayRelaunch(agent);
      const known = await deps.rolesIn(agent.record.repoPath);
      // Asked again because the agent may have begun a turn or fallen asleep while the roles were
      // read.
      mayRelaunch(agent);
      // Read after the wait, so that options changed meanwhile aren't overwritten with older ones.
      const { options: old = {} } = agent.record;
      const named = known.filter(({ title }) => title === old.role);
      // Several may have that name.
      const before = named.find(({ options }) => old.instructions?.startsWith(options.instructions ?? "")) ?? named[0];
      // Worked out from the record as it was before the change below, which overwrites both fields
      // that this reads.
      const own = ownMode(agent.record, before);
      const options = withRole(old, role, before);
      const brings = options.permissionMode !== undefined;
      // The person's mode sits in one of the two fields, never both. Say they chose "plan": a role
      // with a mode of its own moves "plan" to `ownMode`. When that role goes and the new options
      // hold no mode, `ownMode()` finds "plan" there and it becomes `chosenMode` again.
      roster.change(agent, { options, chosenMode: brings ? undefined : own, ownMode: brings ? own : undefined });
      deps.services.tell("modeChosen", agent.record);
      launcher.relaunch(agent);
      return options;
    },
    setRemote(agent: Agent, on: boolean) {
      const { capabilities, label } = providerOf(agent.record);
      if (!capabilities.remote) throw new Refusal(`${label} cannot be continued from a phone.`);
      // Off means that the key is absent, not that it is false.
      const { remote: _remote, ...options } = agent.record.options ?? {};
      relaunchWith(agent, on ? { ...options, remote: true } : options);
      tellRemote(push, agent, on ? { state: "starting" } : { state: "off" });
      if (on) deps.services.tell("followed", agent.record.id);
    },
    /** With `alone` nobody waits for it: the windows are told why it failed. */
    async wake(agent: Agent, alone?: boolean) {
      if (hasFinished(agent.record)) throw new Refusal(`${agent.record.name} has finished its task.`);
      await launcher.launch(agent, alone);
    },
    restart(agent: Agent) {
      if (!isAwake(agent)) throw new Refusal("That agent is asleep; click it to wake it.");
      launcher.relaunch(agent);
    },
    async sleep(agent: Agent) {
      if (agent.record.parent) throw new Refusal("A helper agent goes to sleep with the agent that started it.");
      // Asleep already is no error. One that is still starting has no stint yet, but can be
      // stopped.
      if (!agent.stint && !agent.starting) return;
      const blocker = await deps.blockerOf(agent);
      if (blocker) throw new Refusal(blocker);
      // Not waited for: the caller gets its answer before the program has ended.
      void launcher.stop(agent);
    },
    async history(folder: string, all: boolean) {
      const { id, transcript } = providerOf({});
      const folders = deps.accounts.folders(id).map(({ dir }) => dir);
      const [sessions, open] = await Promise.all([
        transcript.history(folder, deps.worktreesOf(folder), folders, all),
        openElsewhere.sessions(),
      ]);
      const listed = sessions.map((session) => {
        // An agent that sleeps holds its conversation too. One that is open elsewhere only is in
        // use without an `agentId`.
        const user = roster.all().find(({ record }) => record.sessionId === session.id)?.record;
        const inUse = user !== undefined || open.has(session.id);
        return { ...session, inUse, ...(user && { agentId: user.id, agentName: user.name }) };
      });
      return listed.sort((one, other) => other.updated - one.updated);
    },
  };
}
