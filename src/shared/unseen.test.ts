/*
 * Pins down which invisible characters showUnseen spells out as [U+XXXX] and which it lets
 * through.
 */
import { expect, test } from "vitest";
import { showUnseen } from "./unseen";

test.each([
  ["touch a \u202e# b", "touch a [U+202E]# b"],
  ["report\u202etxt.sh", "report[U+202E]txt.sh"],
  ["r\u200bm -rf\u00ad x\r", "r[U+200B]m -rf[U+00AD] x[U+000D]"],
  ["\u2066a\u2069\u{e0041}", "[U+2066]a[U+2069][U+E0041]"],
  ["e\u200dcho ru\ufe0fn", "e[U+200D]cho ru[U+FE0F]n"],
])("%j shows what nobody would see", (text, shown) => expect(showUnseen(text)).toBe(shown));

// Joiners, selectors and tags stay because each follows an emoji, another tag or a Persian letter.
test.each(["two\n\tlines", "👩‍👩‍👧 ❤️ 👍🏽 🏴󠁧󠁢󠁳󠁣󠁴󠁿", "می‌خواهم", "naïve café, Ångström"])("%j stays as it is", (text) =>
  expect(showUnseen(text)).toBe(text),
);
