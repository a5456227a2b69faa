/*
 * Builds a figure as rows of characters, one layer over another: hair, head, legs and clothes
 * first, and then the arms of the pose. The costume says what is worn and the step which legs are
 * drawn.
 */
import { withArms } from "../../pixel/arms";
import { type PixelRows, stamp, undressed, type View } from "../../pixel/sprites";
import { ARMS, type StaffPose } from "./arms";
import { COSTUMES, type Costume } from "./costumes";

export type StaffKind = keyof typeof COSTUMES;

function dressed({ hair, head, clothes, legs }: Costume, view: View, step: "stand" | "walk1" | "walk2"): string[] {
  let rows = undressed(hair, view, step);
  if (head) rows = stamp(rows, head[view], 0);
  // The first 19 rows stay and the legs take the place of the rest, so they must bring 5 rows to
  // keep the height at 24.
  if (legs) rows = [...rows.slice(0, 19), ...legs[view === "side" ? "side" : "front"][step]];
  return stamp(rows, clothes[view], 12);
}

/** The figure of one who isn't an agent, 16 by 24, standing or in mid-step; the side view faces right. */
export function staffPixels(kind: StaffKind, view: View, pose: StaffPose, step?: "walk1" | "walk2"): PixelRows {
  const costume: Costume = COSTUMES[kind];
  const rows = dressed(costume, view, step ?? "stand");
  const arms = ARMS[pose]?.[view];
  return arms ? withArms(rows, arms, view === "side", costume.stout) : rows;
}
