/*
 * Runs Node itself as the agent program, to check which login and folder createLoginRunner gives
 * it and that programKeep remembers answers for each login.
 */
import { realpathSync } from "node:fs";
import { tmpdir } from "node:os";
import { expect, test } from "vitest";
import type { AgentProvider } from "../providers/provider";
import { createLoginRunner, programKeep } from "./programs";

test("a program runs under the login that is meant, and each login's answers are kept apart", async () => {
  const keep = programKeep();
  const runAs = createLoginRunner({
    keep,
    binFor: () => process.execPath,
    accounts: {
      dirOf: (_, account) => account && `/accounts/${account}`,
      reach: async (_, folder) => ({ env: { ...process.env, LOGIN: folder || "own" }, settings: {} }),
    },
    cwd: realpathSync(tmpdir()),
  });
  // The process id in the answer tells a kept answer from a new run, since each start has another.
  const ask = (account: string) =>
    runAs({ id: "claude" } as AgentProvider, account)(["-p", "[process.env.LOGIN, process.cwd(), process.pid].join()"]);
  const own = await ask("");
  expect(own).toContain(`own,${realpathSync(tmpdir())},`);
  expect(await ask("studio")).toContain("/accounts/studio,");
  // The same arguments under "studio" in between did not replace this answer, because the login is
  // part of its key.
  expect(await ask("")).toBe(own);
  keep.refresh();
  expect(await ask("")).not.toBe(own);
});
