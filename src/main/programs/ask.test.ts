/*
 * Runs small shell scripts in place of claude and agy, and checks what askClaude, askAgy and
 * createAsker send them and make of what they print. Each test has a temporary folder of its own,
 * where `program` writes the script and the script leaves its arguments and whatever else the test
 * reads back. `say` builds on `program` for scripts that only print one JSON answer. The last test
 * goes through createAsker with stubbed detection and logins, to see which login a question runs
 * under.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import type { AgentProvider } from "../providers/provider";
import { type AskerDeps, askAgy, askClaude, createAsker } from "./ask";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "qm-ask-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/** A program that notes how it was called, and then does that. */
function program(script: string) {
  const file = join(folder, "program");
  // printf repeats its format for each argument, so an empty one shows as two bars in a row. The
  // file is appended to, which lets a test count how often the program was started.
  writeFileSync(file, `#!/bin/sh\nprintf '%s|' "$@" >> "${folder}/args"\n${script}\n`);
  chmodSync(file, 0o755);
  return { file, prefix: [] };
}
const say = (answer: object, rest = "") => program(`printf '%s' '${JSON.stringify(answer)}'${rest}`);
/**
 * With empty settings askClaude writes no settings file and adds no `--settings`, so the expected
 * arguments stay fixed.
 */
const reach = { env: { PATH: process.env.PATH }, settings: {} };

test("claude is asked on its standard input, in an empty place and without tools", async () => {
  // The exit code 3 is there on purpose: answerOf parses the output first and looks at the code
  // only when that fails.
  const launch = program(`cat > "${folder}/input"; pwd > "${folder}/cwd"
printf '{"result":"Yes","total_cost_usd":0.2,"modelUsage":{"haiku-1":{},"other":{}}}'; exit 3`);
  expect(await askClaude(launch, "haiku", "Is it?", reach)).toEqual({ text: "Yes", cost: 0.2, model: "haiku-1" });
  expect(readFileSync(join(folder, "input"), "utf8")).toBe("Is it?");
  expect(readFileSync(join(folder, "args"), "utf8")).toBe(
    "-p|--model|haiku|--output-format|json|--tools||--disable-slash-commands|--no-session-persistence|--strict-mcp-config|--setting-sources||",
  );
});

// The programs are made by functions because the table is built before beforeEach has set
// `folder`.
test.each<[string, () => ReturnType<typeof program>, string]>([
  ["an error without words", () => say({ is_error: true, result: "" }), "claude reported an error."],
  ["no JSON", () => program("echo Hello"), "claude printed something unreadable."],
  ["a failure", () => program("echo '  Not logged in' >&2; echo more >&2; exit 1"), "Not logged in"],
  ["silence", () => program("exec sleep 5"), "claude did not answer within 0 seconds."],
])("claude answers with %s", async (_, launch, sentence) => {
  // The silent program gets 300 ms, and Math.round(300 / 1000) is the 0 in its sentence.
  await expect(askClaude(launch(), "haiku", "x", reach, sentence.includes("within") ? 300 : 20_000)).rejects.toThrow(
    sentence,
  );
});

test("agy's answer is the last line that reads, wherever it printed it", async () => {
  const answer = { status: "SUCCESS", response: "Yes", usage: { total_tokens: 12 } };
  // Nothing is on the standard output, so the error output is parsed. As a whole it is no JSON, so
  // its lines are tried from the last one up.
  const launch = program(`(echo Starting; echo '${JSON.stringify(answer)}') >&2`);
  expect(await askAgy(launch, "flash", "Is it?", reach)).toEqual({ text: "Yes", model: "flash", tokens: 12 });
});

test("agy is asked once more when it wanted a permission", async () => {
  // A blank response counts as none even under SUCCESS; only then is denied_actions looked at.
  const denied = { status: "SUCCESS", response: " ", denied_actions: [{ display_name: "Shell" }] };
  await expect(askAgy(say(denied), "flash", "x", reach)).rejects.toThrow("agy needed a permission (Shell)");
  // Each start passes `--print-timeout` once, so two starts split the file into three pieces.
  expect(readFileSync(join(folder, "args"), "utf8").split("--print-timeout")).toHaveLength(3);
  await expect(askAgy(say({ status: "FAILED" }), "flash", "x", reach)).rejects.toThrow("agy reported FAILED.");
});

test("the small model is asked under the agent's login, if that is one of Claude Code's", async () => {
  // The script answers with its LOGIN, which the stubbed `reach` fills with the folder it was
  // given.
  const launch = program(`printf '{"result":"%s"}' "$LOGIN"`);
  let state = "ready";
  const asker = createAsker({
    providers: [{ id: "claude" } as AgentProvider],
    detect: async () => ({ state }),
    binFor: () => launch.file,
    accounts: { reach: async (_, folder) => ({ ...reach, env: { ...reach.env, LOGIN: folder ?? "" } }) },
  } as Partial<AskerDeps> as AskerDeps);
  const ask = (agent?: Partial<AgentRecord>) => asker.askHaiku(agent as AgentRecord, "Is it?", 20_000);
  // An agent without a provider counts as the default one and keeps its folder; an agy agent's
  // folder must not reach claude.
  expect([await ask({ configDir: "work" }), await ask({ provider: "agy", configDir: "work" }), await ask()]).toEqual([
    "work",
    "",
    "",
  ]);
  state = "needs-sign-in";
  await expect(ask()).rejects.toThrow("No Claude is ready to ask.");
});
