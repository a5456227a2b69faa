// Where the profile card stands, and in which form.

export type OverlayForm = "full" | "compact";
export type CardForm = OverlayForm | "docked";

interface Box {
  w: number;
  h: number;
}

const CARD_SIZES: Record<OverlayForm, Box> = { full: { w: 292, h: 640 }, compact: { w: 216, h: 440 } };
const EDGE = 10;
/** On the left the office's buttons stand under it. */
const CONTROLS = 54;

interface StageBox extends Box {
  agentX: number;
  /** The office is hidden. */
  panel: boolean;
  /** What the person chose. */
  prefer?: OverlayForm;
}

export interface CardLayout {
  mode: OverlayForm | "panel";
  side: "left" | "right";
  size?: Box;
}

/** Beside the agent's figure, or in the side panel where the office has no room for it. */
export function cardLayout({ w, h, agentX, panel, prefer }: StageBox): CardLayout {
  const side = agentX > w / 2 ? "left" : "right";
  if (panel || w < 640 || h < 456) return { mode: "panel", side };
  const mode = prefer ?? (w >= 860 && h >= 656 ? "full" : "compact");
  return { mode, side, size: CARD_SIZES[mode] };
}

interface Room {
  stageH: number;
  side: CardLayout["side"];
  drawerH: number;
}

export const cardMaxHeight = ({ stageH, side, drawerH }: Room): number =>
  Math.max(0, stageH - 2 * EDGE - drawerH - (side === "left" ? CONTROLS : 0));

const GAP = 4;
const FAR = 8;
const TILE_HEAD = 44;
const LEAST = 240;

/** Over a tile of the grid, given in shares of the grid's size. */
export function gridCardSpot(area: Box, tile: Box & { x: number; y: number }) {
  const mode: OverlayForm = area.w >= 640 ? "full" : "compact";
  const left = Math.max(GAP, Math.min(tile.x * area.w + GAP, area.w - CARD_SIZES[mode].w - FAR));
  const top = Math.max(GAP, Math.min(tile.y * area.h + TILE_HEAD + GAP, area.h - FAR - LEAST));
  return { mode, left, top, maxHeight: area.h - top - FAR };
}
