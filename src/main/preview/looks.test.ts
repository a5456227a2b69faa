/*
 * Checks, with fake windows and one fake page, which size a shared page gets as its windows come
 * and go.
 */
import { expect, test } from "vitest";
import type { DesktopWindow, WebPage } from "../../desktop";
import type { PreviewSight } from "../../shared/preview";
import { createLooks } from "./watchers";

test("a page that two windows show gets the other's size back when one leaves or is gone", async () => {
  const sight = (width: number): PreviewSight => ({ width, height: 800, scale: 1, touch: false });
  const windows = new Set(["wide", "narrow"]);
  // Keeps the callbacks given to the page, so that the test itself decides when a picture arrives.
  const sent: (() => unknown)[] = [];
  const page = { watch: (send: () => unknown) => void sent.push(send) } as unknown as WebPage;
  const sizes: number[] = [];
  const looks = createLooks({
    pageOf: () => page,
    windowWith: (id) =>
      windows.has(id) ? ({ push() {}, taken: async () => {} } as unknown as DesktopWindow) : undefined,
    resize: (_id, { width }) => void sizes.push(width),
  });
  looks.begin("wide", "ann", sight(1024));
  looks.begin("narrow", "ann", sight(390));
  // Asking again with another size isn't leaving.
  looks.begin("narrow", "ann", sight(768));
  expect(sizes).toEqual([]);
  looks.end("narrow", "ann");
  expect(sizes).toEqual([1024]);

  looks.begin("narrow", "ann", sight(390));
  // The window vanishes without an end call, so only the next picture, sent through the newest
  // callback, can reveal that.
  windows.delete("narrow");
  await sent.at(-1)!();
  expect(sizes).toEqual([1024, 1024]);
  // Nobody is left whose size could apply: the count stays at two.
  looks.end("wide", "ann");
  expect([sizes.length, looks.at("ann")]).toEqual([2, false]);
});
