// Looking at a branch takes many git commands, and views ask whenever a task changes: one look at a time, then a rest as
// long as it took.
import { setTimeout as pause } from "node:timers/promises";
import { inTurn } from "../../../shared/inTurn";
import { steadyNow } from "../../base/clock";

interface Looks<T> {
  /** Who asks for the same agent shares a look, as long as nothing has changed since it began. */
  at(agentId: string): Promise<T>;
  /** What is under way may have missed a change. */
  changed(): void;
}

export function createLooks<T>(look: (agentId: string) => Promise<T>): Looks<T> {
  const line = inTurn();
  /** What a new asker may share. */
  const answers = new Map<string, Promise<T>>();
  let underWay: string | undefined;
  let restUntil = 0;

  async function next(agentId: string): Promise<T> {
    await pause(Math.max(0, restUntil - steadyNow()));
    const begun = steadyNow();
    underWay = agentId;
    try {
      return await look(agentId);
    } finally {
      changed();
      restUntil = 2 * steadyNow() - begun;
    }
  }
  function changed(): void {
    if (underWay !== undefined) answers.delete(underWay);
    underWay = undefined;
  }

  return {
    at(agentId) {
      const answer = answers.get(agentId) ?? line(() => next(agentId));
      answers.set(agentId, answer);
      return answer;
    },
    changed,
  };
}
