import type { Office, Part } from "./part";

/**
 * Everything that goes on beside the agents' work, in the order in which it runs in each frame. The window reaches a
 * part by its name: `world.life.parcels.deliver(…)`.
 */
export function officeLife(_office: Office) {
  return {} satisfies Record<string, Part>;
}
