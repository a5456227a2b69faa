import { isResting, WORKING } from "../../../shared/agents";
import type { Character } from "../agent/character";
import { type Facing, OFFICE, type Tile } from "../layout";
import { agentsIn } from "../life/idle/agents";
import type { People } from "../life/people";
import type { Stand } from "../life/places";
import { reachable } from "../life/reach";

/** An agent, and where one can stand beside it. */
export interface Beside {
  agent: string;
  places: Stand[];
}

/** What the staff's plans are made from. */
export interface Scene {
  working: readonly Beside[];
  /** Who would take a cup of tea. */
  free: readonly Beside[];
  /** Where the office boy is. */
  boy: Tile;
  /** He is at work, or somebody else has taken him over. */
  boyBusy: boolean;
  ritual: "lunch" | "chai" | "night" | null;
  /** From where the supervisor may catch the boy at play. */
  catchFrom: Stand | null;
}

/** The places around somebody, each looking at them: a desk is two tiles wide, and what agents show floats over its right. */
export function besides({ x, y }: Tile, right = 2): Stand[] {
  const around: [number, number, Facing][] = [
    [x - 1, y, "right"],
    [x + right, y, "left"],
    [x, y + 1, "up"],
    [x, y - 1, "down"],
  ];
  return around.map(([px, py, facing]) => ({ x: px, y: py, facing })).filter((place) => reachable(OFFICE.map, place));
}

/** How many agents drink from the cooler. */
export function countResting({ figures }: People): number {
  let count = 0;
  for (const { key, leaving, activity } of figures.values())
    if (!leaving && isResting(activity) && !key.includes("/")) count++;
  return count;
}

/** Those beside whom there is room for somebody. */
function withRoom(people: People, who: string, figures: readonly Character[]): Beside[] {
  return figures
    .map(({ key, at }) => ({ agent: key, places: besides(at).filter((place) => people.isOpen(who, place)) }))
    .filter(({ places }) => places.length > 0);
}

export function lookAround(people: People): Pick<Scene, "working" | "free"> {
  const here = agentsIn(people).filter(({ waiting, arrived }) => !waiting && arrived);
  const resting = here.filter(({ activity }) => isResting(activity));
  const free = resting.filter(({ key, doing }) => !people.planOf(key) && (!doing || doing === "nap"));
  return {
    working: withRoom(
      people,
      "supervisor",
      here.filter(({ activity }) => WORKING.has(activity)),
    ),
    free: withRoom(people, "boy", free),
  };
}
