// What is dragged into the grid and within it, and where it would land.
import type { DragEvent } from "react";
import type { Zone } from "./tiling";

/** An agent, from a list of agents. */
export const AGENT_DRAG = "text/qm-agent";
/** A tile, by its header. */
export const PANE_DRAG = "text/qm-pane";
export const NEW_TERMINAL_DRAG = "text/qm-new-terminal";

/** How far from an edge of a tile it still counts as that edge, in shares of the tile. */
const EDGE = 0.28;

export function zoneAt(box: Pick<DOMRect, "left" | "top" | "width" | "height">, x: number, y: number): Zone {
  const across = (x - box.left) / box.width;
  const down = (y - box.top) / box.height;
  const near = Math.min(across, 1 - across, down, 1 - down);
  if (near > EDGE) return "center";
  if (near === across) return "left";
  if (near === 1 - across) return "right";
  return near === down ? "top" : "bottom";
}

/** Anything else, such as a file from the desktop, is for the view under the pointer. */
export const isForGrid = ({ dataTransfer }: DragEvent) =>
  [AGENT_DRAG, PANE_DRAG, NEW_TERMINAL_DRAG].some((type) => dataTransfer.types.includes(type));

type Dropped = { tile: string } | "new-terminal" | undefined;

/** What was dropped, when it belongs here: another window may show other agents. */
export function droppedOf({ dataTransfer }: DragEvent, tiles: readonly string[], agents: readonly string[]): Dropped {
  if (dataTransfer.getData(NEW_TERMINAL_DRAG)) return "new-terminal";
  const pane = dataTransfer.getData(PANE_DRAG);
  const agent = dataTransfer.getData(AGENT_DRAG);
  if (tiles.includes(pane)) return { tile: pane };
  return agents.includes(agent) ? { tile: agent } : undefined;
}

export function startDrag(
  { dataTransfer }: DragEvent,
  type: string,
  data: string,
  effect: "copy" | "copyMove" | "move",
) {
  dataTransfer.setData(type, data);
  dataTransfer.effectAllowed = effect;
}
