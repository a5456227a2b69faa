// The app ends in the middle of what the person decided, at each of the files that change with it.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { createLookStore, type LookStore } from "./store";

const life = vi.hoisted(() => ({ left: Number.POSITIVE_INFINITY }));
vi.mock("node:fs", async (original) => {
  const real = await original<typeof import("node:fs")>();
  const mortal =
    (change: (...args: never[]) => void) =>
    (...args: never[]) => {
      if (life.left-- <= 0) throw new Error("killed");
      change(...args);
    };
  return { ...real, renameSync: mortal(real.renameSync), rmSync: mortal(real.rmSync) };
});

const write = (looks: LookStore, name: string) =>
  looks.write({ css: `${name}{}`, widgets: [{ id: name, slot: "chat-top", html: name }], by: "Ada", why: name });
const keep = (looks: LookStore) => looks.keep(looks.state().draftId);

it.each<[string, kept: string[], decide: (looks: LookStore) => unknown, outcomes: string[]]>([
  ["the first Keep", [], keep, ["", "new"]],
  ["a Keep", ["one", "two"], keep, ["two", "new"]],
  ["a switch", ["one", "two"], (looks) => looks.switchTo(1), ["two", "one"]],
  ["a switch to the system look", ["one", "two"], (looks) => looks.switchTo("system"), ["two", ""]],
])("%s that was cut short has put a whole look in force, and lost none", (_, kept, decide, outcomes) => {
  const seen = new Set<string>();
  for (let steps = 0, whole = false; !whole; steps++) {
    const folder = mkdtempSync(join(tmpdir(), "looks-"));
    const looks = createLookStore(folder);
    for (const name of kept) {
      write(looks, name);
      keep(looks);
    }
    write(looks, "new");
    life.left = steps;
    try {
      decide(looks);
      whole = true;
    } catch {
      // Killed.
    }
    life.left = Number.POSITIVE_INFINITY;

    const { current, draft, versions } = createLookStore(folder).state();
    const [widget] = current.widgets;
    expect(current.css).toBe(widget ? `${widget.id}{}` : "");
    seen.add(widget?.id ?? "");
    expect(versions.map(({ why }) => why)).toEqual(expect.arrayContaining(kept));
    // Else an Undo would leave it in force.
    if (widget?.id === "new") expect(draft).toBeNull();
    rmSync(folder, { recursive: true });
  }
  expect([...seen]).toEqual(outcomes);
});
