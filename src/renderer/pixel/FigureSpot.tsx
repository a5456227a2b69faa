import { whole } from "../ui/device";
import { PixelSprite } from "./PixelImage";
import type { Role } from "./sprites";
import "./figure-spot.css";

/** An office figure on a piece of the office's floor. */
export function FigureSpot({ name, role = "senior", scale = 3.4 }: { name: string; role?: Role; scale?: number }) {
  return (
    <span className="figure-spot">
      <PixelSprite name={name} role={role} scale={whole(scale)} />
    </span>
  );
}
