// What asks for the person's eyes, worked out once for every view that marks it.
import { create } from "zustand";
import type { AgentActivity } from "../../shared/agents";
import { waitWord } from "../../shared/workflows/waits";
import { agentsHere, useTeam } from "./agents";
import { agentDot, agentMarks, BUSY, createDoneTracker, type Mark, type ProjectActivity, projectDot } from "./finished";
import { needsOf, useHeld } from "./held";
import { needTitle } from "./needs";
import { folderNow, useProjects } from "./projects";
import { useWaits, waitOf } from "./waits";
import { activityOf, useWorld } from "./world";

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

function waitsOrWorks(activity: AgentActivity, asks: boolean): keyof ProjectActivity | undefined {
  if (asks || activity === "permission") return "waiting";
  return BUSY.has(activity) ? "working" : undefined;
}

function look(): void {
  const { all, selected } = useTeam.getState();
  const folder = folderNow();
  const observed = all.map(({ id, repoPath }) => ({ id, repoPath, activity: activityOf(id) }));
  tracker.observe(observed);
  if (folder) tracker.opened(folder);
  if (selected) tracker.selected(selected);

  const asks: Attention["asks"] = {};
  const projects: Attention["projects"] = {};
  for (const { id, repoPath, activity } of observed) {
    const [need] = needsOf(id);
    const wait = waitOf(id);
    if (need) asks[id] = needTitle(need).toLowerCase();
    else if (wait) asks[id] = waitWord(wait.kind);
    projects[repoPath] ??= { waiting: 0, working: 0 };
    const counts = waitsOrWorks(activity, asks[id] !== undefined);
    if (counts) projects[repoPath][counts]++;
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

/** Takes over only the parts that changed, so that the others' views stay as they are. */
function update(next: Attention): void {
  const now = useAttention.getState();
  const changed = Object.entries(next).filter(
    ([key, value]) => JSON.stringify(value) !== JSON.stringify(now[key as keyof Attention]),
  );
  if (changed.length) useAttention.setState(Object.fromEntries(changed));
}

/** The person saw that these finished. */
export function markRead(ids: readonly string[]): void {
  tracker.read(ids);
  look();
}

export function watchAttention(): () => void {
  const stops = [useWorld, useHeld, useTeam, useProjects, useWaits].map((store) => store.subscribe(look));
  look();
  return () => {
    for (const stop of stops) stop();
    tracker = createDoneTracker();
    useAttention.setState(calm());
  };
}
