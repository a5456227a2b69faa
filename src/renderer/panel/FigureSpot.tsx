import { PixelSprite } from "../pixel/PixelImage";
import type { Role } from "../pixel/sprites";
import { whole } from "../ui/device";
import "./figure-spot.css";

/** An office figure on a piece of the office's floor. */
export function FigureSpot({ name, role = "senior", scale = 3.4 }: { name: string; role?: Role; scale?: number }) {
  return (
    <span className="figure-spot">
      <PixelSprite name={name} role={role} scale={whole(scale)} />
    </span>
  );
}
