import { afterEach, expect, test, vi } from "vitest";
import { mentionInTerminal } from "./handOver";

/**
 * Mock factories run before the imports, so what they use has to be hoisted too.
 */
const mocks = vi.hoisted(() => ({ pasted: vi.fn(), toast: vi.fn() }));
vi.mock("./pasteInto", () => ({ pasteInto: mocks.pasted }));
vi.mock("./toasts", () => ({ toast: mocks.toast }));
vi.mock("./qm", () => ({ qm: { pathOf: async ({ name }: File) => `/home/kim/${name}` } }));

afterEach(() => vi.unstubAllGlobals());

test("of many pictures dropped on a terminal one is unpacked at a time, and a broken one keeps none of the others", async () => {
  let open = 0;
  let most = 0;
  vi.stubGlobal("createImageBitmap", async ({ name }: File) => {
    if (name === "2.png") throw new Error("broken");
    // Counts bitmaps not yet closed; unpacking in parallel would raise the peak above 1.
    most = Math.max(most, ++open);
    return { close: () => open-- };
  });
  const files = ["1.png", "2.png", "3.png"].map((name) => new File(["1"], name, { type: "image/png" }));
  await mentionInTerminal("a", files);
  expect(mocks.pasted.mock.calls).toEqual([["a", '@"/home/kim/1.png" @"/home/kim/3.png" ']]);
  expect([most, open, mocks.toast.mock.calls.length]).toEqual([1, 0, 1]);
});
