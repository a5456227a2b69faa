/*
 * Runs driveRewind against a simulated list and checks which row it chooses. openList draws the
 * rows as text and takes arrow and Enter keys, while talk builds the transcript; a case can make
 * the two differ. The first test covers messages that look the same, the second keys that take
 * effect late.
 */
import { expect, test } from "vitest";
import type { ChatItem } from "../../../../shared/chat";
import { late, usualKeys } from "../../fixture";
import { shown } from "../fixtures/screens";
import { driveRewind } from "./rewind";

const IN_VIEW = 4;

/** The program's list over these messages; gives the place of the chosen one, or undefined. */
function openList(messages: string[]) {
  // "fix it\nnow" becomes the row "fix it…". "(current)" stands last, at index messages.length,
  // where the cursor starts.
  const rows = [...messages.map((text) => text.replace(/\n[\s\S]*/, "…")), "(current)"];
  let cursor = messages.length;
  // Six messages make seven rows, so the view starts at 3 and says "↑ 3 more".
  let top = Math.max(0, rows.length - IN_VIEW);
  let chosen: number | undefined;
  let confirmed = false;
  const io = {
    screen() {
      // With the list gone from the screen, rewindList gives null, which driveRewind takes as the
      // sign that Enter worked.
      if (chosen !== undefined) return shown("");
      const below = rows.length - top - IN_VIEW;
      return shown(
        [
          "▔".repeat(40),
          "  Rewind",
          "  Restore the code and/or conversation to the point",
          "  before…",
          ...(top ? [`    ↑ ${top} more`] : []),
          ...rows
            .slice(top, top + IN_VIEW)
            .flatMap((text, at) => ["", `  ${top + at === cursor ? "❯" : " "} ${text}`, "    No code changes"]),
          ...(below > 0 ? ["", `    ↓ ${below} more`] : []),
          "",
          "  enter to continue · esc to cancel",
        ].join("\n"),
      );
    },
    write(keys: string) {
      for (const key of keys.match(/\x1b\[[AB]|\r/g) ?? []) {
        // Once a row is chosen, another Enter would answer the next question; it is recorded, not
        // ignored.
        if (chosen !== undefined) confirmed ||= key === "\r";
        else if (key === "\r") chosen = cursor;
        else cursor = Math.min(messages.length, Math.max(0, cursor + (key === "\x1b[A" ? -1 : 1)));
      }
      // Scrolls no further than the cursor needs: from top 3, a cursor at 2 gives top 2.
      top = Math.min(cursor, Math.max(top, cursor - IN_VIEW + 1));
    },
    sleep: async () => {},
    bound: usualKeys,
  };
  return { io, chosen: () => chosen, confirmed: () => confirmed };
}

const START = 1_000;
/** "A" is a summary made before the program was started. */
const talk = (texts: string[]) =>
  texts.flatMap((text, at): ChatItem[] => {
    // Its time, 1, lies before START, so listed() begins after it.
    if (text === "A") return [{ kind: "note", id: `${at}`, at: 1, text, event: "compact" }];
    const reply: ChatItem = { kind: "assistant", id: `${at}r`, at: START + at, text: "ok" };
    // All that follows a stopped one is what a hook told along with it.
    const hook: ChatItem = { kind: "note", id: `${at}h`, at: START + at, text: "On main", event: "hook" };
    return [{ kind: "user", id: `${at}`, at: START + at, text }, text.endsWith("!") ? hook : reply];
  });

const go = "go on";
// place counts in said, chosen in the list's rows. After the summary, message 4 is row 2, since
// "/compact" and "x" stand above it.
test.each([
  { what: "the first", said: [go, "why", go, go, "x", go], place: 0, chosen: 0 },
  { what: "one in the middle", said: [go, "why", go, go, "x", go], place: 2, chosen: 2 },
  { what: "the only one", said: ["a", "b", "Rewind", "c", "d", "e"], place: 2, chosen: 2 },
  { what: "one that goes on otherwise", said: ["fix it\nnow", "fix it\nlater", "fix it"], place: 0, chosen: 0 },
  { what: "the same words alone", said: ["fix it\nnow", "fix it\nlater", "fix it"], place: 2, chosen: 2 },
  {
    what: "one since the last summary",
    said: [go, go, "A", "x", go, go],
    listed: ["/compact", "x", go, go],
    place: 4,
    chosen: 2,
  },
  { what: "one before it", said: [go, "A", go], listed: [go], place: 0, chosen: undefined },
  { what: "one before a stopped one", said: [go, "x", go, "go on!"], listed: [go, "x", go], place: 2, chosen: 2 },
  { what: "one with markup", said: ["a <b>c</b> d", "<p>x</p>"], listed: ["a  d", "<p>x</p>"], place: 0, chosen: 0 },
  { what: "any of more than are listed", said: [go, go, go], listed: [go, go], place: 1, chosen: undefined },
])("of messages that look the same, $what is found or none is", async ({ said, listed = said, place, chosen }) => {
  const list = openList(listed);
  const target = { id: `${place}`, items: talk(said), startedAt: START };
  expect(await driveRewind(list.io, target)).toBe(chosen !== undefined);
  expect(list.chosen()).toBe(chosen);
});

test.each([1_300, 3_500])("a program that takes each key %s ms later gets none too many", async (byMs) => {
  // Row 5 is in view at once, 2 lies just above the view, and 0 takes several moves.
  for (const place of [0, 2, 5]) {
    const list = openList(["a", "b", "c", "d", "e", "f"]);
    const io = late(list.io, byMs);
    const target = { id: `${place}`, items: talk(["a", "b", "c", "d", "e", "f"]), startedAt: START };
    expect(await driveRewind(io, target)).toBe(true);
    // Gives keys still under way time to land: a surplus Enter would set confirmed.
    await io.sleep(10_000);
    expect([list.chosen(), list.confirmed()]).toEqual([place, false]);
  }
});
