/*
 * Checks the library window's helpers on made-up data: how a skill's files are grouped and badged,
 * how phrases in the opening text are marked, and how busy agents are restarted. The restart test
 * writes requests and pauses into one log, so their order can be compared as text.
 */
import { expect, test } from "vitest";
import { highlightOpening } from "./playbook/highlightOpening";
import { restartRefusal, restartWhenIdle } from "./playbook/restart";
import { badgeOf, fileGroups } from "./skills/skillFiles";

test("a skill's files stand beside SKILL.md first, then in the folder with most to read", () => {
  // The references add up to 300 + 200 = 500 and so come before scripts with 40; a file without a
  // token count adds 0.
  const groups = fileGroups([
    { path: "references/b.md", tokens: 300 },
    { path: "references/a.md", tokens: 200 },
    { path: "README.md", tokens: 10 },
    { path: "scripts/deep/run.sh", tokens: 40 },
    { path: "assets/film.mp4" },
  ]);
  expect(groups.map(({ folder, tokens, files }) => [folder, tokens, ...files.map(({ name }) => name)])).toEqual([
    ["", 10, "README.md"],
    ["references", 500, "a.md", "b.md"],
    ["scripts", 40, "deep/run.sh"],
    ["assets", 0, "film.mp4"],
  ]);
  // A badge is at most three letters of the ending, in capitals. The dot in the folder "v1.2"
  // doesn't count as one, so LICENSE gets the dash.
  expect(["a/READ.me", "x.json", "v1.2/LICENSE"].map(badgeOf)).toEqual(["ME", "JSO", "—"]);
});

// In the expected text, angle brackets stand for names that are told and square ones for "when"
// phrases; "two", given as both, is marked as a name.
test.each<[string, string, string[], string[], string]>([
  ["no phrase", "All of it", [], [""], "All of it"],
  [
    "the longer one where it stands",
    "Release notes, Release",
    ["Release", "Release notes"],
    [],
    "<Release notes>, <Release>",
  ],
  ["signs that mean something elsewhere", "- a (b)? [c]: id", [], ["a (b)? [c]"], "- [a (b)? [c]]: id"],
  ["a sentence that is a name, too", "one two", ["two"], ["two", "one"], "[one] <two>"],
])("the opening text is marked: %s", (_case, text, told, when, marked) => {
  const runs = highlightOpening(text, told, when);
  // Joined again, the runs must give the whole text: marking may neither lose nor repeat a
  // character.
  expect(runs.map((run) => run.text).join("")).toBe(text);
  const signs = { told: ["<", ">"], when: ["[", "]"] };
  expect(runs.map(({ text, kind }) => (kind ? signs[kind].join(text) : text)).join("")).toBe(marked);
});

test("a busy agent is asked again, one after the other, and who refused is told", async () => {
  const asked: string[] = [];
  // The number of tries that are refused: 2 covers both tries of "done", infinity refuses however
  // often it is asked, and "idle", which isn't listed, passes at once.
  const busy = { done: 2, works: Number.POSITIVE_INFINITY, too: Number.POSITIVE_INFINITY } as Record<string, number>;
  const refused = await restartWhenIdle(
    ["done", "gone", "works", "too", "idle"].map((id) => ({ id, name: id.toUpperCase() })),
    async (id) => {
      asked.push(id);
      if (id === "gone") throw new Error("That agent is not running.");
      if ((busy[id] ?? 0) >= asked.filter((one) => one === id).length)
        throw new Error("Wait until it finishes its turn.");
    },
    async () => void asked.push("pause"),
    1,
  );
  // Each busy agent gets one pause and a second try before the next one's turn; "gone" failed for
  // another reason and isn't asked again.
  expect(asked.join(" ")).toBe("done pause done gone works pause works too pause too idle");
  expect(restartRefusal(refused)).toBe(
    "• GONE: That agent is not running.\nDONE, WORKS, TOO are in the middle of a turn. Try again when they finish.",
  );
  expect(restartRefusal(refused.slice(0, 1))).toContain("DONE is in the middle of a turn. Try again when it finishes.");
});
