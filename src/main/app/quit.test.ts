import { expect, test, vi } from "vitest";
import { createQuit } from "./quit";

vi.spyOn(console, "error").mockImplementation(() => {});

function quitWith(wrapUp: () => Promise<void> | null) {
  const said: string[] = [];
  const quit = createQuit({ wrapUp, end: () => void said.push("end") });
  quit.onRequest(() => said.push("asked"));
  quit.onEnd(() => said.push(`first stops, quitting ${quit.quitting()}`));
  quit.onEnd(() => {
    throw new Error("can't stop");
  });
  quit.onEnd(() => said.push("last stops"));
  return { quit, said };
}
const ended = ["last stops", "first stops, quitting true", "end"];

test("ends at once without anything to wrap up, and only once", () => {
  const { quit, said } = quitWith(() => null);
  quit.request();
  quit.request();
  expect(said).toEqual(["asked", ...ended]);
});

test("ends by itself after the wrap-up, whatever came of it", async () => {
  const { quit, said } = quitWith(async () => {
    throw new Error("can't commit");
  });
  quit.request();
  expect(quit.quitting()).toBe(false);
  await expect.poll(() => said).toEqual(["asked", "asked", ...ended]);
});

test("a second request doesn't wait for the wrap-up", () => {
  const { quit, said } = quitWith(() => new Promise(() => {}));
  quit.request();
  quit.request();
  expect(said).toEqual(["asked", "asked", ...ended]);
});
