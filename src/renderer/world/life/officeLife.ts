import { Parcels } from "../parcels/parcels";
import type { Office, Part } from "./part";
import { SuppliesView } from "./supplies";

/**
 * Everything that goes on beside the agents' work, in the order in which it runs in each frame. The window reaches a
 * part by its name: `world.life.parcels.deliver(…)`.
 */
export function officeLife(office: Office) {
  // Whoever keeps the cooler and the coffee machine shows their levels here.
  new SuppliesView(office.layers.sorted);
  return {
    parcels: new Parcels(office),
  } satisfies Record<string, Part>;
}
