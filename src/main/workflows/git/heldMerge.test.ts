// Merges of random work that an agent begins in the project's folder, while the person works there. QM_MERGES says how many.
import { cpSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { repoAt } from "../../git/fixture";
import { dice, PATHS, state, text, work } from "../../git/fixtures/randomWork";
import { flow } from "../fixture";
import { agentWithGit } from "./fixture";

/**
 * With QM_FIRST=5 and QM_MERGES=2 the seeds are 5 and 6; with neither set they are 1, 2 and 3.
 */
const SEEDS = Array.from(
  { length: Number(process.env.QM_MERGES ?? 3) },
  (_, n) => Number(process.env.QM_FIRST ?? 1) + n,
);

test.each(SEEDS)(
  "a held merge touches nothing, and once it may, it does what git does: %i",
  { timeout: 240_000 },
  async (seed) => {
    const luck = dice(seed);
    const { pick, below, chance } = luck;
    const workflow = flow([
      { id: "look", kind: "approve", name: "Your look" },
      { id: "merge", kind: "merge" },
    ]);
    const { engine, type, head, project, agent, home } = await agentWithGit({ workflow });
    for (const path of PATHS.slice(4)) if (chance(0.6)) project.write(path, text(below(5)).join(""));
    project.commit("base");
    // The worktree's branch was made before the "base" commit, so it is moved up to main first.
    repoAt(agent.cwd).git("reset", "-q", "--hard", "main");
    engine.tasks.begin("fox", "Work");
    work(agent.cwd, luck, 1 + below(4));
    expect(
      await type(
        "git add -A && git commit -q --allow-empty -m work && echo 1 > more && git add more && git commit -qm more",
      ),
    ).toBe("");
    if (chance(0.5)) {
      work(project.dir, luck, 1 + below(2));
      project.commit("person's");
    }
    work(project.dir, luck, below(3));
    if (chance(0.3)) project.git("add", "-A");
    const before = state(project);

    const merge = `git merge -q ${pick(["", "--no-ff", "--squash", "--no-commit --no-ff", "--autostash", "-s resolve"])} qm/fox`;
    expect(await type(merge, "../project")).toMatch(/^Quillmoor: .* is held\. Not yet: 'Your look' has not/);
    expect(state(project), merge).toEqual(before);

    // Without the office's hooks.
    const copy = repoAt(join(home, "copy"));
    // Copied after the refusal and before the merge is let through, so both merges start from the
    // same files, index and history. Symlinks are copied as written, so relative ones stay within
    // the copy.
    cpSync(project.dir, copy.dir, { recursive: true, verbatimSymlinks: true });
    // Both ways to the office's hooks are closed: the count of 0 drops the settings from the
    // environment, and the option points git to a path without hooks.
    const plain = await type(`${merge.replace("git", "git -c core.hooksPath=/dev/null")}`, "../copy", {
      GIT_CONFIG_COUNT: "0",
    });
    engine.landing.allowLanding("fox", head());
    expect((await type(merge, "../project")) === "", merge).toBe(plain === "");
    const [mine, its] = [state(project), state(copy)];
    // Commits made at different moments get different hashes, so the heads are left out here.
    // Below, only whether each head moved is compared: a squash leaves it, a merge commit moves
    // it.
    expect({ ...mine, head: "" }, merge).toEqual({ ...its, head: "" });
    expect(mine.head === before.head, merge).toBe(its.head === before.head);
  },
);
