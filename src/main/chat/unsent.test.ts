import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createUnsent } from "./unsent";

test("what wasn't sent comes back once: to its own window, or after that is gone to the next", async () => {
  const folder = mkdtempSync(join(tmpdir(), "unsent-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const open = new Set(["1", "2"]);
  const start = () =>
    createUnsent({
      file: join(folder, "unsent.json"),
      isOpen: (window) => open.has(window),
      arrived: async (_agent, text) => text === "arrived",
    });
  const ann = (...boxed: string[]) => ({ agent: "ann", boxed });
  const leaving = ["arrived", "lost"].map((text) => ({ parts: text, text, at: 0 }));

  let unsent = start();
  unsent.keep("1", "ann", { boxed: ["first"], leaving: [] });
  unsent.keep("2", "ann", { boxed: ["second"], leaving });
  unsent.keep("2", "bob", { boxed: ["to bob"], leaving: [] });
  expect(await unsent.take("1")).toEqual([ann("first")]);
  // The app still brings the others to the agent.
  expect(await unsent.take("2")).toEqual([ann("second"), { agent: "bob", boxed: ["to bob"] }]);
  unsent.forget("bob");

  open.delete("2");
  unsent = start();
  for (const _ of ["a start", "a reload"]) {
    expect(await unsent.take("1")).toEqual([ann("first"), ann("lost", "second")]);
  }
  unsent.keep("1", "ann", { boxed: [], leaving: [] });
  expect(await start().take("1")).toEqual([]);
});
