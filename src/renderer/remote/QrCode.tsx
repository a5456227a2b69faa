/*
 * Draws a text as an SVG QR code, turning the module matrix into a single path that is rebuilt
 * only when the text changes. A text too long for qrMatrix throws here, during render.
 */
import { useMemo } from "react";
import { whole } from "../ui/device";
import { qrMatrix } from "./qr";

/** Light modules around the code, without which no camera finds it. */
const MARGIN = 2;
const SCALE = 4;

export function QrCode({ text }: { text: string }) {
  const { side, dark } = useMemo(() => {
    const matrix = qrMatrix(text);
    // The module at column 0, row 0 becomes "M2 2h1v1h-1z", a unit square moved in by the margin;
    // light modules add nothing.
    const path = matrix.flatMap((row, y) => row.map((on, x) => (on ? `M${x + MARGIN} ${y + MARGIN}h1v1h-1z` : "")));
    // The margin counts on both sides: 21 modules give a side of 25.
    return { side: matrix.length + 2 * MARGIN, dark: path.join("") };
  }, [text]);
  return (
    <svg
      className="qr-code"
      role="img"
      aria-label="Code to open this agent on a phone"
      viewBox={`0 0 ${side} ${side}`}
      width={side * whole(SCALE)}
      height={side * whole(SCALE)}
      shapeRendering="crispEdges"
    >
      <path d={dark} />
    </svg>
  );
}
