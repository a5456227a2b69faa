import { expect, test } from "vitest";
import { toDisk, toEditor } from "./text";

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
  expect(edit(text, (now) => now.replace("c\n", "c\n}\n"))).toBe("\uFEFFa\r\nb\nc\r\n}\r\nd\n}\r\ne\n}\r\n");
  expect(edit("a\r\nb", (now) => `${now}\nc`)).toBe("a\r\nb\r\nc");
});
