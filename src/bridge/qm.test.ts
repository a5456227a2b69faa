/*
 * Checks the channel table and the `qm` built from it. The first two tests read the table itself,
 * and hold it against the source text of the folders beside this one. The other two build `qm` on
 * a line that only records, or that refuses, so no socket or window is needed.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { errText } from "./errors";
import { type Line, makeQm } from "./qm";
import { table } from "./table";

/**
 * Requests and one-way sends land in one list in the order of the calls, channel first. `over`
 * replaces single parts, such as an `ask` that rejects.
 */
function line(over: Partial<Line> = {}) {
  const sent: unknown[][] = [];
  const qm = makeQm({
    ask: async (channel, args) => void sent.push([channel, ...args]),
    tell: (channel, args) => void sent.push([channel, ...args]),
    hear: () => () => {},
    pathOf: async () => "",
    ...over,
  });
  return { qm, sent };
}

test("no two channels have the same member", () => {
  const members = Object.values(table).map(({ member }) => member);
  // `indexOf` finds the first place only, so a repeated member stays in the list from its second
  // time on: a, b, a leaves a.
  expect(members.filter((member, at) => members.indexOf(member) !== at)).toEqual([]);
});

test("what pages ask is answered, and what they are told is said and heard", () => {
  const codeOf = (...sides: string[]) =>
    sides
      .map((side) => new URL(`../${side}/`, import.meta.url))
      .flatMap((folder) =>
        readdirSync(folder, { recursive: true, encoding: "utf8" })
          .filter((name) => /(?<!\.test)\.tsx?$/.test(name))
          .map((name) => readFileSync(new URL(name, folder), "utf8")),
      )
      .join("\n");
  const [main, page] = [codeOf("main", "shared"), codeOf("renderer")];
  const follow = new Set<string | undefined>(Object.values(table).map(({ changes }) => changes));
  // A push that stands as another channel's `changes` counts as named, even if the main process
  // never spells it out.
  const isNamed = (channel: string) => follow.has(channel) || new RegExp(`"${channel}"|\\b${channel}:`).test(main);
  const lacking = Object.entries(table).flatMap(([channel, { kind, member }]) =>
    isNamed(channel) && (kind !== "push" || page.includes(`qm.${member}`)) ? [] : channel,
  );
  // The app comes by git, and the Preview's pages take their keys from the window.
  const updates = ["check", "state", "download", "cancel", "install", "reveal"].map((what) => `updates:${what}`);
  // The list is exact and in the table's order: a channel that gets a handler has to leave it.
  expect(lacking).toEqual([...updates, "app-key", "update-state", "preview-open"]);
});

test("members reach their channels, in groups too, and attachments go as bytes", async () => {
  const { qm, sent } = line();
  await qm.renameAgent("a", "bob");
  await qm.library.playbook("/p");
  qm.ptyWrite("a", "x");
  await qm.saveAttachment("a", "p.png", new ArrayBuffer(2));
  expect(sent).toEqual([
    ["rename-agent", "a", "bob"],
    ["playbook:get", "/p"],
    ["pty-write", "a", "x"],
    ["attach-save", "a", "p.png", new Uint8Array(2)],
  ]);
});

test("a refusal that itself speaks of an Error reaches the person whole", async () => {
  // Wrapped, this holds "Error: " twice and a second quoted word with a colon. Only the first
  // wrapping may go: a pattern that ran on to the last quote would leave just "stays."
  const said = "Error: the word 'Error': stays.";
  const { qm } = line({ ask: () => Promise.reject(new Error(said)) });
  const failure = await qm.wakeAgent("a").catch((error: unknown) => error);
  expect((failure as Error).message).toBe(`Error invoking remote method 'wake-agent': Error: ${said}`);
  expect(errText(failure)).toBe(said);
});
