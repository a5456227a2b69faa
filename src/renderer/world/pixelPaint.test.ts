/*
 * Checks the painter on a picture of three by two pixels whose corner lies at 10, 20, so that
 * clipping and mixing show in six short strings.
 */
import { expect, test } from "vitest";
import { pixelPaint } from "./pixelPaint";

const AREA = { x: 10, y: 20, w: 3, h: 2 };

/** Each pixel as red, green, blue, alpha. */
function painted(draw: (g: ReturnType<typeof pixelPaint>) => void): string[] {
  const pixels = new Uint32Array(AREA.w * AREA.h);
  draw(pixelPaint(pixels, AREA));
  const bytes = Buffer.from(pixels.buffer).toString("hex");
  return Array.from(pixels, (_, i) => bytes.slice(i * 8, i * 8 + 8));
}

test("fills what lies in the area, and nothing in the next row", () => {
  const no = "00000000";
  const red = "ff2010ff";
  // Rows 15 to 20 are asked for, and only row 20 lies in the area.
  expect(painted((g) => g.rect(11, 15, 9, 6, 0xff2010))).toEqual([no, red, red, no, no, no]);
  expect(painted((g) => g.rect(2, 21, 9, 9, 0xff2010))).toEqual([no, no, no, red, no, no]);
  expect(painted((g) => g.rect(13, 20, 2, 2, 0xff2010))).toEqual(Array(6).fill(no));
});

test("what is seen through mixes with what lies under it, and keeps its color where there is nothing", () => {
  const [onWhite, onNothing, twice] = painted((g) => {
    g.rect(10, 20, 1, 1, 0xffffff);
    g.rect(10, 20, 3, 1, 0x204060, 0.5);
    g.rect(12, 20, 1, 1, 0x204060, 0.5);
  });
  // On white, red is (32 + 255) / 2 = 143.5, rounded to 0x90; alpha laid on twice is 127.5 + 128 /
  // 2 = 191.5, thus 0xc0.
  expect([onWhite, onNothing, twice]).toEqual(["90a0b0ff", "20406080", "204060c0"]);
});
