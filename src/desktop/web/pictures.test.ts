import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Session } from "../protocol";
import { createInput } from "./input";
import { createPictures } from "./pictures";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("on a busy computer, too, no sharp picture is taken while a click is on its way", async () => {
  const happened: string[] = [];
  let tell = (_frame: object) => {};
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
  changes("a");
  await vi.advanceTimersByTimeAsync(3_000);
  happened.length = 0;

  changes("b");
  await vi.advanceTimersByTimeAsync(100);
  changes("c");
  void input({ kind: "mouse", does: "down", x: 1, y: 1, button: "left", clicks: 1, held: 0 });
  await vi.advanceTimersByTimeAsync(5_000);
  expect(happened).toEqual(["picture", "picture over", "click", "click over", "picture", "picture over"]);
});
