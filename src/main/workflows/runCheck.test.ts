/*
 * Runs real commands in temporary folders and checks how each one ends: with its exit code, by the
 * time limit, or without having started. The commands are written for a POSIX shell.
 */
import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, test } from "vitest";
import { tempFolder } from "./fixture";
import { checkEnv, runCheck, tailOf } from "./runCheck";

const env = checkEnv({ ...process.env, QM_AGENT_TOKEN: "secret" });

test("a command runs in the agent's folder, without what is the office's own", async () => {
  const folder = tempFolder();
  writeFileSync(join(folder, "a.txt"), "");
  const check = (command: string) => runCheck(command, folder, { env });
  // The two outputs come through separate pipes, so either may arrive first. The empty `<>` shows
  // that the token was taken out.
  expect(await check('ls; echo "<$QM_AGENT_TOKEN>" >&2; exit 3')).toMatchObject({
    exit: 3,
    timedOut: false,
    tail: expect.stringMatching(/^(a\.txt\n<>|<>\na\.txt)$/),
  });
  // The sleep keeps the outputs open, so the answer has to come from the shell's exit and not from
  // their closing.
  expect(await check("sleep 30 & echo started")).toMatchObject({ exit: 0, tail: "started" });
  expect(await runCheck("true", join(folder, "gone"), { env })).toMatchObject({ exit: null, timedOut: false });
});

test("what takes too long is ended with all that it started", async () => {
  const folder = tempFolder();
  const command = "(sleep 1; touch late) & echo waiting; wait";
  expect(await runCheck(command, folder, { env, timeoutMs: 300 })).toMatchObject({
    exit: null,
    timedOut: true,
    tail: "waiting",
  });
  // The file would be written after 1,000 ms. The answer comes at about 500 (300 and 200 of
  // silence), so this waits until about 1,700.
  await pause(1_200);
  expect(existsSync(join(folder, "late"))).toBe(false);
});

test("the end of the output is plain text, from the start of a line", () => {
  expect(tailOf("\x1b[1;31mred\x1b[0m\x1b[?25l\r\n10%\r20%\r\n", 100)).toBe("red\n10%\n20%");
  // The last 12 characters begin with the "o" of "two"; that broken line is cut off. The next text
  // has no line break, so all five characters stay.
  expect(tailOf("one\ntwo\nthree\nfour", 12)).toBe("…\nthree\nfour");
  expect(tailOf("x".repeat(20), 5)).toBe("…\nxxxxx");
});
