/*
 * Checks the staff's pictures as plain text: each figure must be 24 rows of 16 characters, and
 * within a frame of a thing all rows must have the same length. Each character needs a colour too,
 * apart from those that stay empty. The cases come from the tables, so a new costume, pose or
 * thing is tested without a change here.
 */
import { expect, test } from "vitest";
import type { View } from "../../pixel/sprites";
import { ARMS, type StaffPose } from "./arms";
import { STAFF_COLORS } from "./colors";
import { COSTUMES } from "./costumes";
import { type StaffKind, staffPixels } from "./figures";
import { CARRIED, PROPS, THING_COLORS } from "./things";

const VIEWS: View[] = ["front", "back", "side"];
const POSES = ["stand", ...Object.keys(ARMS)] as StaffPose[];

test("everybody is 16 by 24 in every view, pose and step, and every pixel has a colour", () => {
  for (const kind of Object.keys(COSTUMES) as StaffKind[])
    for (const view of VIEWS)
      for (const pose of POSES)
        for (const step of [undefined, "walk1", "walk2"] as const) {
          const rows = staffPixels(kind, view, pose, step);
          expect(rows.map(({ length }) => length)).toEqual(Array(24).fill(16));
          // Dots and spaces need no colour. The set lists each missing character once, however
          // many pixels use it.
          const unknown = [...new Set(rows.join(""))].filter(
            (char) => !". ".includes(char) && STAFF_COLORS[kind][char] === undefined,
          );
          expect(unknown, `${kind} ${view} ${pose}`).toEqual([]);
        }
});

test("what they hold is drawn in even rows and known colours", () => {
  for (const [name, { frames }] of Object.entries({ ...PROPS, ...CARRIED }))
    for (const rows of frames) {
      // The name stands on both sides so that a failure shows which thing it was.
      expect([name, new Set(rows.map(({ length }) => length)).size]).toEqual([name, 1]);
      expect([name, [...rows.join("")].filter((char) => char !== "." && !(char in THING_COLORS))]).toEqual([name, []]);
    }
});
