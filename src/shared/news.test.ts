/*
 * Tells one set of listeners twice while some of them throw, reject or stop another, and checks
 * that the rest still hear it in order.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createNews } from "./news";

afterEach(() => {
  vi.restoreAllMocks();
});

test("everyone who listens is told, in the order they came; one that fails costs only itself", async () => {
  const failed = vi.spyOn(console, "error").mockImplementation(() => {});
  const news = createNews<{ moved(from: string, to: string): void; gone(): void }>();
  const heard: string[] = [];
  const stop = news.on("moved", (from, to) => heard.push(`${from} to ${to}`));
  news.on("moved", () => {
    throw new Error("at once");
  });
  news.on("moved", async () => {
    throw new Error("later");
  });
  news.on("moved", () => {
    stop();
    heard.push("second");
  });
  news.on("gone", () => heard.push("gone"));
  news.tell("moved", "a", "b");
  news.tell("moved", "b", "c");
  // The last "moved" listener stops the first one during the first telling, so "b to c" is not
  // heard.
  expect(heard).toEqual(["a to b", "second", "second"]);
  // Two failing listeners, told twice, make four errors; rejections are logged only after tell has
  // returned, hence the wait.
  await vi.waitFor(() => expect(failed).toHaveBeenCalledTimes(4));
});
