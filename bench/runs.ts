/*
 * Writes finished runs as JSON lines: each run is a begin event, then nine steps and nine commits
 * in turn, then a done event.
 */
import { STANDARD, toRunWorkflow } from "../src/shared/workflows/definition";

/** So many events has each. */
const EVENTS = 20;

/** The log of that many finished tasks, the agents taking turns. */
export function finishedRuns(count: number, agents: readonly string[], project: string): string {
  const workflow = toRunWorkflow(STANDARD);
  const events = Array.from({ length: count * EVENTS }, (_, t) => {
    // Event 45 belongs to task 2 and is the sixth of its run, a step. With 20 agents, task 20 is
    // the first agent's again.
    const task = Math.floor(t / EVENTS);
    const at = { t, run: `run${task}`, round: 1 };
    const agent = agents[task % agents.length]!;
    if (t % EVENTS === 0) return { k: "begin", ...at, agent, name: agent, project, title: "A task", workflow };
    if (t % EVENTS === EVENTS - 1) return { k: "done", ...at, summary: "It is done." };
    if (t % 2 === 0) return { k: "commit", ...at, sha: `${t}`.padStart(40, "0"), subject: "A commit" };
    return { k: "step", ...at, step: "build", state: "done" };
  });
  return events.map((event) => `${JSON.stringify(event)}\n`).join("");
}

export const AGENTS = Array.from({ length: 20 }, (_, at) => `agent-${at}`);
