/*
 * Checks menus without drawing one: `contextItems` is judged by the labels it returns, and
 * `popUpMenu` by what it does with an answer that a mock gives in the page's place.
 */
import { expect, test, vi } from "vitest";
import type { ContextMenu } from "../../desktop";
import { contextItems, popUpMenu } from "./pageMenus";

const nothing: ContextMenu = {
  x: 5,
  y: 6,
  pageUrl: "",
  link: "",
  image: "",
  selection: "",
  editable: false,
  can: { undo: false, redo: false, cut: false, copy: false, paste: false, selectAll: false },
};
const page = { edit: vi.fn(async () => {}), copyImageAt: vi.fn(async () => {}) };
const reveal = { label: "Reveal in Finder", act() {} };

test("offers what fits the place of a right click", () => {
  // Undo, redo, cut and copy stay off, so the first group is empty and must leave no separator
  // behind.
  const field = { editable: true, can: { ...nothing.can, paste: true, selectAll: true } };
  const cases: [Partial<ContextMenu>, boolean, (string | null)[]][] = [
    [{}, false, []],
    [{}, true, ["Reveal in Finder"]],
    [{ link: "https://a.b", image: "c.png" }, true, ["Reveal in Finder", null, "Copy Link", "Copy Image"]],
    [{ selection: "words" }, false, ["Copy", null, "Select All"]],
    [{ selection: "words", link: "https://a.b" }, false, ["Copy Link", null, "Copy", null, "Select All"]],
    [field, false, ["Paste", null, "Select All"]],
  ];
  for (const [at, withFile, labels] of cases) {
    const items = contextItems({ ...nothing, ...at }, page, { copyText() {}, reveal: withFile ? reveal : undefined });
    expect(items.map((item) => item?.label ?? null)).toEqual(labels);
  }
});

test("does what was chosen in the page's menu, and nothing when it was left", async () => {
  const items = contextItems({ ...nothing, image: "c.png" }, page, { copyText() {} });
  // Null is the answer of a menu that was left: it leads to index -1, where no item is.
  const ask = vi.fn(async (): Promise<unknown> => null);
  await popUpMenu({ ask }, items);
  expect(page.copyImageAt).not.toHaveBeenCalled();
  // The answer is a position in the list that was sent; 0 is "Copy Image", which acts at the
  // click's own place, 5 and 6.
  ask.mockResolvedValue(0);
  await popUpMenu({ ask }, items);
  expect(page.copyImageAt).toHaveBeenCalledWith(5, 6);
  await popUpMenu({ ask }, []);
  // Still two: an empty menu returns before the page is asked.
  expect(ask).toHaveBeenCalledTimes(2);
});
