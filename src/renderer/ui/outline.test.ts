/*
 * Checks outlineOf without a DOM, on trees of plain objects. `made` builds an element, and
 * `outline` serves it as whatever the page's querySelector finds. The tests then compare the text
 * that comes back, line by line.
 */
import { expect, it } from "vitest";
import { outlineOf } from "./outline";

type Made = Record<string, unknown>;

/** An element as far as its outline looks at it: "tag.class.class" and its attributes. */
function made(name: string, inside: Made[] = [], attributes: Record<string, string> = {}): Made {
  const [tagName, ...classList] = name.split(".");
  return {
    tagName,
    classList,
    id: attributes.id ?? "",
    children: inside,
    getAttribute: (key: string) => attributes[key] ?? null,
    hasAttribute: (key: string) => key in attributes,
  };
}

const outline = (start: Made | null, depth = 8, selector = "") =>
  outlineOf({ querySelector: () => start } as unknown as Document, selector, depth);

it("names what there is, and nothing of what is said in it", () => {
  const icon = made("svg", [made("path")]);
  const page = made("DIV.app", [
    made("SCRIPT"),
    made("BUTTON.a.b.qm-x.c.d.e.f.g", [icon], { id: "go", role: "tab", "aria-label": "Go on" }),
    made("UL", [made("LI", [made("B")]), made("LI", [], { hidden: "" })], { role: "list" }),
  ]);
  // The qm- class goes before the cut to six, so f still fits and g doesn't. The aria-label wins
  // over the role.
  const button = "  button.a.b.c.d.e.f#go [Go on]";
  expect(outline(page, 2).split("\n")).toEqual([
    ...["div.app", button, "    svg", "  ul [list]", "    li", "      … 1 deeper", "    li (hidden)"],
  ]);
  // Only direct children count: the list's two items make 2, without the B in the first.
  expect(outline(page, 1).split("\n")).toEqual(["div.app", button, "    … 1 deeper", "  ul [list]", "    … 2 deeper"]);
});

it("ends after 400 lines, and says what a selector is worth", () => {
  const rows = Array.from({ length: 500 }, () => made("LI", [made("B")]));
  const lines = outline(made("UL", rows)).split("\n");
  // The list, 199 items with their B and a 200th item fill 400 lines. Missing are that item's B
  // and 300 items, whose children are never walked.
  expect([lines.length, lines.at(-1)]).toEqual([401, "… 301 more not shown: ask for a narrower selector."]);
  expect(outline(null, 4, " .gone ")).toBe("Nothing matches .gone.");
  const strict = {
    querySelector: () => {
      throw new Error();
    },
  } as unknown as Document;
  expect(outlineOf(strict, "[a", 4)).toBe("[a is not a valid selector.");
});
