/*
 * Checks how requests from pages reach their handlers and how news gets back to the windows. A
 * dispatch is given its handlers and opened, then asked with a channel name and a list of
 * arguments. Pushing is tried by itself, with one window that writes down the order of what it
 * hears.
 */
import { expect, test } from "vitest";
import { Refusal } from "../../shared/refusal";
import { createDispatch, createPushing } from "./dispatch";

const page = { id: "window" };

test("answers with the handler's answer or its refusal, and refuses what nobody handles", async () => {
  const dispatch = createDispatch();
  // Asked before there is a handler and before `open`: the request has to wait for its answer, not
  // be refused.
  const early = dispatch.answer(page, "workspaces:get", []);
  dispatch.handle({
    "workspaces:get": async (asker) => ({ active: asker.id, items: [] }),
    "workspaces:activate": (_asker, path) => {
      throw new Refusal(`${path} is gone.`);
    },
  });
  dispatch.open();
  await expect(early).resolves.toEqual({ active: "window", items: [] });
  await expect(dispatch.answer(page, "workspaces:activate", ["/a"])).rejects.toThrow("/a is gone.");
  // Every plain object inherits a `toString`, so a bare lookup by name would find a function that
  // nobody registered.
  await expect(dispatch.answer(page, "toString", [])).rejects.toThrow("Quillmoor can't do this yet.");
  // Nobody waits for an answer here, so the handler's refusal must not come out as an error.
  dispatch.hear(page, "workspaces:activate", ["/a"]);
  // A channel has one handler; a second one for it throws.
  expect(() => dispatch.handle({ "workspaces:get": () => ({ active: null, items: [] }) })).toThrow();
});

test("all windows hear what a request has changed, not what it was refused", async () => {
  const dispatch = createDispatch();
  const told: string[] = [];
  dispatch.onChange((news) => told.push(news));
  dispatch.handle({
    "roles:list": () => [],
    "roles:delete": () => {},
    "library:tool-policy": () => {
      throw new Refusal("No.");
    },
  });
  dispatch.open();
  await dispatch.answer(page, "roles:list", []);
  await dispatch.answer(page, "roles:delete", ["a"]);
  await expect(dispatch.answer(page, "library:tool-policy", ["Bash", null])).rejects.toThrow("No.");
  // Only the deletion is told: listing changes nothing, and the refused request didn't get to
  // change anything.
  expect(told).toEqual(["roles"]);
});

test("forgets stale answers before any window hears of a change", () => {
  const order: string[] = [];
  const { push, dropWhenChanged } = createPushing(() => [
    { push: (channel) => void order.push(channel), taken: async () => {} },
  ]);
  dropWhenChanged(() => order.push("dropped"));
  push("storage");
  push("workflows");
  push("landing");
  // "storage" drops nothing. For the other two the drop comes first, or a window that asks again
  // on hearing the news could get the old answer.
  expect(order).toEqual(["storage", "dropped", "workflows", "dropped", "landing"]);
});

test("a handler of texts gets nothing else, whatever a page sends", async () => {
  const dispatch = createDispatch();
  const got: unknown[][] = [];
  dispatch.handle({
    "code:write": (_asker, ...args) => void got.push(args),
    "todos:move": (_asker, ...args) => void got.push(args),
  });
  dispatch.open();
  await dispatch.answer(page, "code:write", ["a", { path: "b" }, null]);
  await dispatch.answer(page, "todos:move", ["/shop", "1", "Later", 2]);
  expect(got).toEqual([
    ["a", undefined, undefined],
    ["/shop", "1", "Later", 2],
  ]);
});
