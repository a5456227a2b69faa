/*
 * Drives the notes window with a fake desktop window that only remembers its bounds, to check that
 * panel changes run one after another.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Bounds, DesktopWindow } from "../../desktop";
import { tempFolder } from "../git/fixture";
import { createNotesWindow } from "./window";

test("a panel that opens while another closes has its room, and the note keeps its own", async () => {
  let bounds: Bounds = { x: 0, y: 0, width: 400, height: 500 };
  const opened = {
    on: () => () => {},
    bounds: async () => bounds,
    setBounds: async (now: Bounds) => {
      bounds = now;
    },
  } as unknown as DesktopWindow;
  const screens = async () => [{ x: 0, y: 0, width: 2000, height: 1000 }];
  const notes = createNotesWindow({
    desktop: { openWindow: async () => opened, screens },
    file: join(tempFolder(), "notes-window.json"),
    hidden: true,
    onOpened: () => {},
  });
  await notes.show();
  expect(await notes.side(300)).toBe("right");
  // Both are asked for at once. The first must give its 300 back before the second measures, so
  // the width goes 700, 400, 720.
  expect(await Promise.all([notes.side(0), notes.side(320)])).toEqual([null, "right"]);
  expect(bounds.width).toBe(720);
  await notes.side(0);
  expect(bounds.width).toBe(400);
});
