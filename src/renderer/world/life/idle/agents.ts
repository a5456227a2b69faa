import { isResting } from "../../../../shared/agents";
import type { Character } from "../../agent/character";
import type { Doing } from "../../agent/gestures";
import type { Office } from "../part";
import type { People } from "../people";

/** The agents themselves, without their subagents and who is leaving. */
export function agentsIn({ figures }: People): Character[] {
  return [...figures.values()].filter(({ key, leaving }) => !leaving && !key.includes("/"));
}

/** Sits about with nothing in the hands and nothing planned. */
export function isFree(figure: Character, people: People): boolean {
  return !figure.doing && figure.arrived && isResting(figure.activity) && !people.planOf(figure.key);
}

/** The hands do something from now on, or nothing. */
export function setDoing(figure: Character, doing: Doing, now = 0): void {
  figure.doing = doing;
  figure.doingAt = now;
}

type Speaking = Pick<Office, "people" | "shouts">;

/** One bubble a topic at a time. */
export function sayAbove({ people, shouts }: Speaking, key: string, topic: string, text: string, ms: number): void {
  shouts.say(`${topic}:${key}`, text, ms, () => {
    const figure = people.figures.get(key);
    return figure ? { x: figure.x + 8, y: figure.y - 24 } : null;
  });
}
