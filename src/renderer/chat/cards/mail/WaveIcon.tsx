/**
 * Builds a small icon from single pixels, joined into one path when the module loads.
 */
const DOT = [
  [6, 4],
  [7, 4],
  [6, 5],
  [7, 5],
];
const ARCS = [
  [3, 2],
  [2, 3],
  [2, 4],
  [2, 5],
  [2, 6],
  [3, 7],
  [1, 2],
  [0, 1],
  [1, 7],
  [0, 8],
];
/**
 * The arcs are listed for the left side and mirrored within 14 columns, so [3, 2] also fills [10,
 * 2].
 */
const PIXELS = [...DOT, ...ARCS, ...ARCS.map(([x, y]) => [13 - x!, y!])];
const PATH = PIXELS.map(([x, y]) => `M${x} ${y}h1v1h-1z`).join("");

/** Said to everybody. */
export const WaveIcon = () => (
  <svg width={14} height={10} viewBox="0 0 14 10" fill="currentColor" shapeRendering="crispEdges" aria-hidden="true">
    <path d={PATH} />
  </svg>
);
