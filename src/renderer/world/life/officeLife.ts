import { Parcels } from "../parcels/parcels";
import { Plant } from "../plant/plant";
import { Events } from "./events/events";
import { IdleLife } from "./idle/idleLife";
import type { Office, Part } from "./part";
import { SuppliesView } from "./supplies";

/**
 * Everything that goes on beside the agents' work, in the order in which it runs in each frame. The window reaches a
 * part by its name: `world.life.parcels.deliver(…)`.
 */
export function officeLife(office: Office) {
  // Whoever keeps the cooler and the coffee machine shows their levels here.
  new SuppliesView(office.layers.sorted);
  const bar = { water: 1, coffee: 1, sip() {} };

  const events = new Events(office);
  const parcels = new Parcels(office);
  const idle = new IdleLife(office, bar, (agentId) => events.taskDone(agentId));
  return {
    events,
    parcels,
    plant: new Plant(office),
    idle,
  } satisfies Record<string, Part>;
}
