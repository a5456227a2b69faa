/*
 * Writes hand-offs with `handoffText` and checks their wording, what `parseHandoff` reads back,
 * and how names are made fit for the shell commands inside.
 */
import { expect, test } from "vitest";
import { type HandoffInput, handoffText, parseHandoff } from "./handoff";

const work: HandoffInput = {
  kind: "review",
  from: "ann",
  branch: "qm/ann",
  base: "main",
  worktree: "/home/kim/.quillmoor/worktrees/shop/ann",
};

test("a hand-off is read back as it was written", () => {
  const text = handoffText({ ...work, note: " Mind the\n tax. " });
  expect(text.split("\n")).toHaveLength(5);
  expect(parseHandoff(text)).toEqual({
    kind: "review",
    from: "ann",
    branch: "qm/ann",
    base: "main",
    read: "git diff main...qm/ann",
    note: "Mind the tax.",
  });
  // A note of blanks alone gets no fifth line.
  expect(handoffText({ ...work, note: " \n" }).split("\n")).toHaveLength(4);
});

test("nothing in a name changes what the receiver's commands do", () => {
  const text = handoffText({ ...work, base: "main; rm x", worktree: "/home/kim/My Work/it's $HOME" });
  // Each sign outside the allowed set becomes one underscore, so "; " gives two.
  expect(text).toContain("based on main__rm_x.");
  expect(text).toContain("git diff main__rm_x...qm/ann");
  // The folder has to keep its real name, so it is quoted instead: the apostrophe closes the
  // quotes, stands escaped, and opens them again.
  expect(text).toContain(String.raw`git -C '/home/kim/My Work/it'\''s $HOME' diff.`);
});

test("who carries on merges first, unless its branch starts there", () => {
  expect(handoffText({ ...work, kind: "continue" })).toContain("git merge qm/ann");
  expect(handoffText({ ...work, kind: "continue", fresh: true })).toContain("Your branch starts from qm/ann");
});
