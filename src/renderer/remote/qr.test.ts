/*
 * Checks the QR encoder from two sides. Codes are painted into a pixel buffer and given to an
 * independent reader, jsqr, which must return the same text; the check codewords are compared with
 * known values. The sizes and the refused text pin down the capacity limits.
 */
import readQr from "jsqr";
import { expect, test } from "vitest";
import { qrMatrix, rsRemainder } from "./qr";

/** What a reader makes of the code, drawn with its margin. */
function seen(matrix: boolean[][]): string | undefined {
  // Four pixels to a module and four modules of margin: a code of 21 modules gives (21 + 8) × 4 =
  // 116 pixels a side.
  const [scale, margin] = [4, 4];
  const side = (matrix.length + 2 * margin) * scale;
  const pixels = new Uint8ClampedArray(side * side * 4).fill(255);
  for (let at = 0; at < side * side; at++) {
    const [x, y] = [at % side, Math.floor(at / side)].map((place) => Math.floor(place / scale) - margin) as [
      number,
      number,
    ];
    // Pixels in the margin fall outside the matrix, find undefined and stay white. Only red, green
    // and blue are cleared; alpha keeps its 255.
    if (matrix[y]?.[x]) pixels.fill(0, at * 4, at * 4 + 3);
  }
  return readQr(pixels, side, side)?.data;
}

// The sizes step through all six versions. 17 bytes just fit the first, since 2 of its 19 data
// codewords are overhead, and 18 need the next. Length counts in UTF-8 bytes: "Grüße" has 5
// letters but 7 bytes, so 11 of them make 77.
test.each([
  ["", 21],
  ["a".repeat(17), 21],
  ["b".repeat(18), 25],
  ["https://example.com/code/session_01AbCdEfGh", 29],
  ["Grüße".repeat(11), 33],
  ["~".repeat(106), 37],
  ["0123456789".repeat(13).concat("last"), 41],
])("%j is read back from a code of %i modules", (text, size) => {
  const matrix = qrMatrix(text);
  expect([matrix.length, matrix.every((row) => row.length === size)]).toEqual([size, true]);
  // The reader can't tell an empty text from none.
  if (text) expect(seen(matrix)).toBe(text);
});

test("a text that no code here holds is refused", () => {
  // 68 times 2 bytes is 136, over the 134 that the largest version holds.
  expect(() => qrMatrix("é".repeat(68))).toThrow("That text is too long for the code.");
});

test("a data codeword's check codewords are the standard's", () => {
  // The worked example of the standard: "01234567" in the first version
  const data = [16, 32, 12, 86, 97, 128, 236, 17, 236, 17, 236, 17, 236, 17, 236, 17];
  expect(rsRemainder(data, 10)).toEqual([165, 36, 212, 193, 237, 54, 199, 135, 44, 85]);
});
