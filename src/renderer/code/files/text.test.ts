/*
 * Checks that text survives the way from disk to editor and back with its line ends and byte-order
 * mark, and that the smallest replacement found between two texts really yields the new one.
 */
import { expect, test } from "vitest";
import { differingLines, toDisk, toEditor } from "./text";

const edit = (text: string, change: (text: string) => string) => toDisk(text, change(toEditor(text)));

test.each(["", "one", "one\n", "\uFEFFone\r\ntwo\r\n", "mixed\r\nends\nin\rone\r\n\r\n\nfile", "\n\n\r\n\n"])(
  "%j comes back as it was",
  (text) => expect(edit(text, (same) => same)).toBe(text),
);

test("an edit leaves the ends of all other lines alone", () => {
  const text = "\uFEFFa\r\nb\nc\r\nd\n}\r\ne\n}\r\n";
  expect(edit(text, (now) => now.replace("b\n", "x\ny\n"))).toBe("\uFEFFa\r\nx\r\ny\r\nc\r\nd\n}\r\ne\n}\r\n");
  expect(edit(text, (now) => now.replace("d\n", ""))).toBe("\uFEFFa\r\nb\nc\r\n}\r\ne\n}\r\n");
  expect(edit(text, (now) => `new\n${now}`)).toBe("\uFEFFnew\r\na\r\nb\nc\r\nd\n}\r\ne\n}\r\n");
  // At this point the new brace could be an insertion before d, or the old brace after a deleted
  // d. The insertion is tried first, so d keeps its \n.
  expect(edit(text, (now) => now.replace("c\n", "c\n}\n"))).toBe("\uFEFFa\r\nb\nc\r\n}\r\nd\n}\r\ne\n}\r\n");
  expect(edit("a\r\nb", (now) => `${now}\nc`)).toBe("a\r\nb\r\nc");
});

test("the lines that differ make the new text out of the old one, whatever both begin and end with", () => {
  const texts = [""];
  // Builds every string of up to six signs from these two: 1 + 2 + 4 + … + 64 = 127.
  for (let at = 0; texts.length < 127; at++) texts.push(...["\n", "a"].map((sign) => texts[at] + sign));
  const wrong = texts.flatMap((old) =>
    texts.filter((text) => {
      const { from, to, insert } = differingLines(old, text);
      return old.slice(0, from) + insert + old.slice(to) !== text;
    }),
  );
  expect(wrong).toEqual([]);
});
