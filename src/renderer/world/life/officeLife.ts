import { Librarian } from "../library/librarian";
import { Parcels } from "../parcels/parcels";
import { Plant } from "../plant/plant";
import { Callers } from "../staff/callers/callers";
import { Cat } from "../staff/cat/cat";
import { Guard } from "../staff/guard";
import { Staff } from "../staff/staff";
import { Events } from "./events/events";
import { IdleLife } from "./idle/idleLife";
import type { Office, Part } from "./part";

/**
 * Everything that goes on beside the agents' work, in the order in which it runs in each frame. The window reaches a
 * part by its name: `world.life.parcels.deliver(…)`.
 */
export function officeLife(office: Office) {
  const events = new Events(office);
  const parcels = new Parcels(office);
  const staff = new Staff(office);
  const idle = new IdleLife(office, staff, (agentId) => events.taskDone(agentId));
  return {
    events,
    parcels,
    plant: new Plant(office),
    library: new Librarian(office),
    staff,
    guard: new Guard(office),
    callers: new Callers(office),
    cat: new Cat(office),
    idle,
  } satisfies Record<string, Part>;
}
