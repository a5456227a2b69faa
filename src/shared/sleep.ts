import { type AgentActivity, isTurnOver } from "./agents";

/** What can keep an agent awake; a page doesn't know all of it. */
interface SleepFacts {
  activity?: AgentActivity;
  /** One of its subagents runs. */
  hasChildren: boolean;
  /** Mail waits for it. */
  pending?: boolean;
  /** A workflow run of it is open. */
  inRun?: boolean;
  /** How many commands it left running. */
  procs?: number;
}

/** Why an agent can't be put to sleep now, as a sentence; empty when it can. */
export function sleepBlocker({ activity = "idle", hasChildren, pending, inRun, procs = 0 }: SleepFacts): string {
  if (activity === "waiting") return "It is waiting for you; answer it first.";
  if (!isTurnOver(activity)) return "Wait until it finishes its turn.";
  if (hasChildren) return "It has agents working for it.";
  if (pending) return "It has a message it has not read yet.";
  if (inRun) return "It is part of an open workflow run.";
  if (procs > 0) return `${procs === 1 ? "A command" : `${procs} commands`} it left running would stop.`;
  return "";
}
