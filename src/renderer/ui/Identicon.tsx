/*
 * Draws the cells computed from a name as one SVG path in one colour.
 */
import { useMemo } from "react";
import { identicon } from "./identiconCells";

/** The face of a project or an agent without one. */
export function Identicon({ name, size = 40 }: { name: string; size?: number }) {
  const { cells, color } = useMemo(() => identicon(name), [name]);
  // Five cells to a row: index 7, if on, becomes "M2 1h1v1h-1z", a unit square at x 2, y 1.
  const path = cells.map((on, i) => (on ? `M${i % 5} ${Math.floor(i / 5)}h1v1h-1z` : "")).join("");
  return (
    <svg className="identicon" width={size} height={size} viewBox="-1 -1 7 7" shapeRendering="crispEdges" aria-hidden>
      <path d={path} fill={color} />
    </svg>
  );
}
