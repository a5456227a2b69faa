import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createUnsent } from "./unsent";

test("what wasn't sent comes back once: to its own window, or after that is gone to the next", () => {
  const folder = mkdtempSync(join(tmpdir(), "unsent-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const open = new Set(["1", "2"]);
  const start = () => createUnsent(join(folder, "unsent.json"), (window) => open.has(window));
  const ann = (...boxed: string[]) => ({ agent: "ann", boxed });

  let unsent = start();
  unsent.keep("1", "ann", { boxed: ["first"], leaving: [] });
  unsent.keep("2", "ann", { boxed: ["second"], leaving: ["on its way"] });
  unsent.keep("2", "bob", { boxed: ["to bob"], leaving: [] });
  expect(unsent.take("1")).toEqual([ann("first")]);
  // The app still brings the other one to the agent.
  expect(unsent.take("2")).toEqual([ann("second"), { agent: "bob", boxed: ["to bob"] }]);
  unsent.keep("2", "ann", { boxed: ["second"], leaving: ["on its way"] });
  unsent.forget("bob");

  open.delete("2");
  unsent = start();
  expect(unsent.take("1")).toEqual([ann("first"), ann("on its way", "second")]);
  expect(unsent.take("1")).toEqual([ann("first"), ann("on its way", "second")]);
  unsent.keep("1", "ann", { boxed: [], leaving: [] });
  expect(start().take("1")).toEqual([]);
});
