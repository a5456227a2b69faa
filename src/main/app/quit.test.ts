/*
 * Checks the order in which a quit runs its listeners, its wrap-up and its ends, with `exit`
 * replaced by an entry in a list. Each test differs only in the wrap-up: none, one that fails, one
 * that never settles.
 */
import { expect, test, vi } from "vitest";
import { createQuit } from "./quit";

vi.spyOn(console, "error").mockImplementation(() => {});

function quitWith(wrapUp: () => Promise<void> | null) {
  const said: string[] = [];
  const quit = createQuit(() => said.push("exit"));
  quit.wrapUpWith(wrapUp);
  quit.onRequest(() => said.push("asked"));
  quit.onEnd(async () => {
    said.push(`first ends, quitting ${quit.quitting()}`);
    await null;
    said.push("first ended");
  });
  quit.onEnd(() => {
    throw new Error("can't end");
  });
  quit.onEnd(() => said.push("last ends"));
  return { quit, said };
}
/**
 * Ends start in reverse order, none waiting for another: the last one speaks first, the throwing
 * one is only logged, and `exit` comes after the slow first one is done.
 */
const ended = ["last ends", "first ends, quitting true", "first ended", "exit"];

test("ends at once without anything to wrap up, and only once", async () => {
  const { quit, said } = quitWith(() => null);
  quit.request();
  quit.request();
  await expect.poll(() => said).toEqual(["asked", ...ended]);
});

test("ends by itself after the wrap-up, whatever came of it", async () => {
  const { quit, said } = quitWith(async () => {
    throw new Error("can't commit");
  });
  // One call gives two "asked": when the wrap-up settles, failed or not, it calls `request` again,
  // and that call ends the app.
  quit.request();
  expect(quit.quitting()).toBe(false);
  await expect.poll(() => said).toEqual(["asked", "asked", ...ended]);
});

test("a second request doesn't wait for the wrap-up", async () => {
  const { quit, said } = quitWith(() => new Promise(() => {}));
  quit.request();
  quit.request();
  await expect.poll(() => said).toEqual(["asked", "asked", ...ended]);
});
