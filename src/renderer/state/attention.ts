// What asks for the person's eyes, worked out once for every view that marks it.
import { create } from "zustand";
import { type AgentActivity, WORKING } from "../../shared/agents";
import { waitWord } from "../../shared/waits";
import { qm } from "../ui/qm";
import { agentOf, agentsHere, useTeam } from "./agents";
import {
  agentDot,
  agentMarks,
  createDoneTracker,
  type Mark,
  type ProjectActivity,
  projectDot,
  withCutOff,
} from "./finished";
import { needsOf, useHeld } from "./held";
import { needWord } from "./needs";
import { folderNow, useProjects } from "./projects";
import { useWaits } from "./waits";
import { doingOf, foldWaiting, useDoing, useWorld } from "./world";

interface Attention {
  /** By agent that waits for the person: the short word of what for. */
  asks: Record<string, string>;
  /** By agent of the open project other than the selected one. */
  marks: Record<string, Mark>;
  agentsDot?: Mark;
  /** By project folder. */
  projects: Record<string, ProjectActivity>;
  projectsDot?: Mark;
  /** Projects with an agent that finished unseen. */
  finished: string[];
}

const calm = (): Attention => ({
  asks: {},
  marks: {},
  agentsDot: undefined,
  projects: {},
  projectsDot: undefined,
  finished: [],
});

export const useAttention = create<Attention>(calm);

let tracker = createDoneTracker();

export function look(): void {
  const { all, selected } = useTeam.getState();
  const folder = folderNow();
  const { world } = useWorld.getState();
  tracker.observe(all.map(({ id, repoPath }) => ({ id, repoPath, ended: world.get(id)?.ended ?? 0 })));
  if (folder) tracker.opened(folder);
  // A window without a project remembers an agent, but shows none; and one that lies behind others may have any selected.
  const shown = all.some(({ id, repoPath }) => id === selected && repoPath === folder);
  if (selected && shown && globalThis.document?.hasFocus() && tracker.selected(selected)) qm.tellSeen([selected]);

  const asks: Attention["asks"] = {};
  for (const { agentId, kind } of useWaits.getState()) {
    // The word of the card that one sees first.
    asks[agentId] ??= needsOf(agentId).map(needWord)[0] ?? waitWord(kind);
  }
  const projects: Attention["projects"] = {};
  for (const { id, repoPath } of all) {
    projects[repoPath] ??= { waiting: 0, working: 0 };
    if (asks[id]) projects[repoPath].waiting++;
    else if (WORKING.has(doingOf(id))) projects[repoPath].working++;
  }
  const agents = agentsHere().map(({ id }) => ({ id, asks: asks[id] !== undefined }));
  const marks = agentMarks({ selected, agents, finished: tracker.agents() });
  const finished = tracker.projects();
  update({
    asks,
    marks: Object.fromEntries(marks),
    agentsDot: agentDot(marks),
    projects,
    projectsDot: projectDot(folder, projects, finished),
    finished: [...finished].sort(),
  });
}

/** What an agent waits for from the person, in a word. */
export const useAsk = (id: string | undefined): string | undefined => useAttention(({ asks }) => asks[id ?? ""]);

interface Standing {
  /** What it waits for, else what it does, and beside it that its work was cut off. */
  word: string;
  /** Sets its colour. */
  activity: AgentActivity;
  ask?: string;
}

function standing(activity: AgentActivity, ask: string | undefined, cutOff: boolean | undefined): Standing {
  if (ask) return { word: ask, activity: "permission", ask };
  // Its program may not have said yet that it goes on, and at an empty input box it waits for nothing.
  const now = activity === "permission" ? "thinking" : activity === "waiting" ? "idle" : activity;
  return { word: withCutOff(now, now, cutOff), activity: now };
}

export const standingOf = (id: string): Standing =>
  standing(doingOf(id), useAttention.getState().asks[id], agentOf(id)?.cutOff);

/** How an agent stands, for every view that says it. */
export const useStanding = (id: string): Standing =>
  standing(
    useDoing(id),
    useAsk(id),
    useTeam(() => agentOf(id)?.cutOff),
  );

/** Takes over only the parts that changed, so that the others' views stay as they are. */
function update(next: Attention): void {
  const now = useAttention.getState();
  const changed = Object.entries(next).filter(
    ([key, value]) => JSON.stringify(value) !== JSON.stringify(now[key as keyof Attention]),
  );
  if (changed.length) useAttention.setState(Object.fromEntries(changed));
}

/** The person saw that these finished: no window tells it any more. */
export function markRead(ids: readonly string[]): void {
  qm.tellSeen([...ids]);
  forget(ids);
}

function forget(ids: readonly string[]): void {
  // That they finished may still be on its way.
  foldWaiting();
  tracker.read(ids);
  look();
}

export function watchAttention(): () => void {
  const stops = [
    qm.onSeen(forget),
    ...[useWorld, useTeam, useProjects, useWaits, useHeld].map((store) => store.subscribe(look)),
  ];
  look();
  return () => {
    for (const stop of stops) stop();
    tracker = createDoneTracker();
    useAttention.setState(calm());
  };
}
