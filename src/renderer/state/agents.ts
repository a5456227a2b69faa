// The agents the window knows, and the one it looks at.
import { useMemo } from "react";
import { create } from "zustand";
import type { AgentRecord, ListedAgent } from "../../shared/agents";
import { withoutBuilders } from "../../shared/crew";
import { modeInfo } from "../../shared/modes";
import { keep, recall } from "../ui/memory";
import { forgetPlace } from "./layout";
import { folderNow, useFolder } from "./projects";
import { foldWaiting, seedWorld, useWorld } from "./world";

interface Team {
  /** Every project's. */
  all: ListedAgent[];
  /** The projects' workflow builders, which work behind the scenes. */
  builders: ListedAgent[];
  loaded: boolean;
  selected: string | null;
}

export const useTeam = create<Team>(() => ({ all: [], builders: [], loaded: false, selected: null }));

const SELECTED = "qm.selected";

const inFolder = (all: ListedAgent[], folder: string | null) =>
  folder === null ? all : all.filter((agent) => agent.repoPath === folder);

/** The agents of the project that the window shows. */
export function useAgentsHere(): ListedAgent[] {
  const all = useTeam((team) => team.all);
  const folder = useFolder();
  return useMemo(() => inFolder(all, folder), [all, folder]);
}

export const agentsHere = () => inFolder(useTeam.getState().all, folderNow());
export const agentOf = (id: string | null) => {
  const { all, builders } = useTeam.getState();
  return [...all, ...builders].find((agent) => agent.id === id);
};
export const useAgent = (id: string | null) => useTeam((team) => team.all.find((agent) => agent.id === id));

/** What that agent is called now; one that is gone keeps the name that was noted of it. */
export const useNameNow = (id: string | undefined, noted = ""): string =>
  useTeam((team) => team.all.find((agent) => agent.id === id)?.name ?? noted);

/** An agent's permission mode. Until its program says which one it is in, it is the one that it will be started in. */
export function useMode(id: string): string | undefined {
  const mode = useWorld(({ world }) => world.get(id)?.mode);
  const start = useTeam(() => agentOf(id)?.chosenMode ?? agentOf(id)?.options?.permissionMode);
  return mode ?? (start && modeInfo(start).id);
}

/** The selected agent, when it belongs to the project that shows. */
export const useCurrent = () => useAgent(useTeam((team) => team.selected));

export function setAgents(listed: ListedAgent[]): void {
  const all = withoutBuilders(listed);
  const builders = listed.filter((agent) => agent.builder);
  useTeam.setState(({ loaded, selected }) => {
    const remembered = recall(SELECTED);
    const first = !loaded && all.some((agent) => agent.id === remembered);
    return { all, builders, loaded: true, selected: first ? remembered : selected };
  });
}

/** The agents as the main process lists them, with what each does. */
export function takeAgents(listed: ListedAgent[]): void {
  seedWorld(listed);
  setAgents(listed);
}

/** A workflow builder that was just started. */
export function addBuilder(record: AgentRecord): ListedAgent {
  const builder = { ...record, online: true };
  foldWaiting();
  useTeam.setState(({ builders }) => ({ builders: [...builders.filter(({ id }) => id !== builder.id), builder] }));
  return builder;
}

/** A new agent shows at once, as it was told of already. */
export function addAgent(record: AgentRecord): void {
  foldWaiting();
  useTeam.setState(({ all }) => ({
    all: [...all.filter((agent) => agent.id !== record.id), { ...record, online: true }],
  }));
}

export function changeAgent(id: string, change: Partial<ListedAgent>): void {
  useTeam.setState(({ all }) => ({
    all: all.map((agent) => (agent.id === id ? { ...agent, ...change } : agent)),
  }));
}

export function dropAgent(id: string): void {
  useTeam.setState(({ all, selected }) => ({
    all: all.filter((agent) => agent.id !== id),
    selected: selected === id ? null : selected,
  }));
}

/** Selects without more; what else a selection does is the action's business. */
export function setSelected(id: string): void {
  const folder = agentOf(id)?.repoPath ?? folderNow();
  keep(SELECTED, id);
  if (folder) keep(`${SELECTED}.${folder}`, id);
  useTeam.setState({ selected: id });
}

/** Whether a view of the agent is the one that is worked with: of several side by side the selected agent's. */
export const useIsPicked = (id: string, sideBySide: boolean): boolean =>
  useTeam((team) => !sideBySide || team.selected === id);

let settled: string | null = null;

/** After a change of project or agents: a selection from elsewhere goes, and the one left in this project comes back. */
export function settleSelection(): void {
  const { all, selected } = useTeam.getState();
  const folder = folderNow();
  if (!all.length) return;
  const here = agentsHere();
  const isHere = (id: string | null) => here.some((agent) => agent.id === id);
  let next = isHere(selected) ? selected : null;
  if (folder !== null && folder !== settled) {
    settled = folder;
    const left = recall(`${SELECTED}.${folder}`);
    if (next === null && isHere(left)) next = left;
  }
  if (next === selected) return;
  forgetPlace();
  useTeam.setState({ selected: next });
}

export function forgetAgents(): void {
  settled = null;
  useTeam.setState({ all: [], builders: [], loaded: false, selected: null });
}
