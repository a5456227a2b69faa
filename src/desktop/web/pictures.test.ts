/*
 * Runs createPictures against a fake session on fake timers, so that waits of seconds pass at once
 * and in a fixed order. The first test also sends a click through createInput and compares the
 * order in which slow browser calls begin and end. The second counts screencast starts to see when
 * a missing picture is asked for again.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Session } from "../protocol";
import { createInput } from "./input";
import { createPictures } from "./pictures";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("on a busy computer, too, no sharp picture is taken while a click is on its way, nor does one meet the page at its scale", async () => {
  const happened: string[] = [];
  let tell = (_frame: object) => {};
  // Notes both the beginning and the end of a call, so two that overlap would show up in the list.
  const takes = (what: string, ms: number, answer = {}) => {
    happened.push(what);
    return new Promise((done) => setTimeout(done, ms, answer)).finally(() => happened.push(`${what} over`));
  };
  const session = {
    on: (event: string, listener: typeof tell) => {
      if (event === "Page.screencastFrame") tell = listener;
    },
    async send(method: string) {
      if (method === "Page.captureScreenshot") return takes("picture", 1_000, { data: "" });
      if (method === "Input.dispatchMouseEvent") return takes("click", 600);
      if (method === "Runtime.evaluate") return takes("drawing", 100);
      return {};
    },
  } as unknown as Session;
  const pictures = createPictures(
    session,
    () => ({ width: 800, height: 600 }),
    async () => {},
  );
  const input = createInput(session, pictures);
  const changes = (data: string) => tell({ data, metadata: { pageScaleFactor: 1 }, sessionId: 1 });
  pictures.watch(async () => {});
  // The first picture is sharpened after its rest. Three seconds let that finish, and make "b" a
  // lone change, which is sharpened at once.
  changes("a");
  await vi.advanceTimersByTimeAsync(3_000);
  happened.length = 0;

  changes("b");
  await vi.advanceTimersByTimeAsync(100);
  // Comes 100 ms into a screenshot of 1,000 ms, so it is held back until the click has waited for
  // the redrawing.
  changes("c");
  // Not awaited: it ends only as the fake clock moves on.
  void input({ kind: "mouse", does: "down", x: 1, y: 1, button: "left", clicks: 1, held: 0 });
  await vi.advanceTimersByTimeAsync(5_000);
  expect(happened).toEqual([
    ...["picture", "picture over", "drawing", "drawing over"],
    ...["click", "click over", "picture", "picture over"],
  ]);
});

test("a page whose only picture is lost is pictured anew, ever more patiently, and one that was seen is left alone", async () => {
  const hear = new Map<string, (told: object) => void>();
  const starts: number[] = [];
  const session = {
    on: (event: string, listener: (told: object) => void) => void hear.set(event, listener),
    async send(method: string) {
      if (method === "Page.startScreencast") starts.push(Date.now());
      return { data: "" };
    },
  } as unknown as Session;
  const pictures = createPictures(
    session,
    () => ({ width: 800, height: 600 }),
    async () => {},
  );
  const comes = (data: string) =>
    hear.get("Page.screencastFrame")!({ data, metadata: { pageScaleFactor: 1 }, sessionId: 1 });
  const stop = pictures.watch(async () => {});
  comes("a");
  await vi.advanceTimersByTimeAsync(10_000);
  expect(starts).toHaveLength(1);

  hear.get("Page.frameNavigated")!({ frame: {} });
  const left = Date.now();
  await vi.advanceTimersByTimeAsync(2_000);
  // The waits double: 250, then 500 more, then 1,000 more. The next would be due at 3,750, but "b"
  // cancels it.
  expect(starts.slice(1).map((at) => at - left)).toEqual([250, 750, 1_750]);
  comes("b");
  await vi.advanceTimersByTimeAsync(10_000);
  expect(starts).toHaveLength(4);

  hear.get("Page.frameNavigated")!({ frame: {} });
  // Stopping within the first 250 ms must also cancel the wait that the navigation began.
  stop();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(starts).toHaveLength(4);
});
