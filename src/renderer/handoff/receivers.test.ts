/*
 * Checks the rows of `receiversOf`: their order, their keys, and for each either its note or the
 * reason it is blocked.
 */
import { expect, test } from "vitest";
import type { ListedAgent } from "../../shared/agents";
import type { ProviderSummary } from "../../shared/providers";
import { receiversOf } from "./receivers";

test("only who can answer is free to be chosen", () => {
  // The casts let the test give only the fields that `receiversOf` reads.
  const agent = (id: string, more: Partial<ListedAgent> = {}) =>
    ({ id, name: id, branch: null, ...more }) as ListedAgent;
  const program = (id: string, mail: string, state = "ready") =>
    ({ id, label: id, mail, detection: { state } }) as ProviderSummary;
  // Bob is held back by sleep alone, cleo by the missing mail of `agy`. `other` has mail but isn't
  // installed, so it gets no row.
  const rows = receiversOf(
    [agent("ann", { branch: "qm/ann" }), agent("bob"), agent("cleo", { provider: "agy" })],
    [program("claude", "yes"), program("agy", "missing"), program("other", "yes", "not-installed")],
    (id) => id === "bob",
  );
  expect(rows.map(({ key, blocked, note }) => [key, blocked ?? note])).toEqual([
    ["ann", "qm/ann"],
    ["bob", "asleep: wake it first"],
    ["cleo", "not connected to the message box (Settings)"],
    ["new:claude", "for this, on its own branch"],
    ["new:agy", "not connected to the message box (Settings)"],
  ]);
});
